import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { damageStore } from "../core/storage/damage";
import { Notice } from "./Notice";

/** In place of figures that can't be made. What is damaged stands above the page, with its way out. */
export function UnreadNotice() {
  const { t } = useTranslation();
  const isDamaged = useStore(damageStore, ({ unopened }) =>
    Object.values(unopened).includes("damaged"),
  );
  return !isDamaged && <Notice tone="error">{t("accountErrors.backendUnreachable")}</Notice>;
}
