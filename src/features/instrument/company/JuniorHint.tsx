import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import type { ShareAssessment } from "../../scoring/shareAssessment";

/**
 * A young company of which no figure is known: the rules have nothing to say of it. The score alone
 * doesn't tell one, since without figures a large company has none either.
 */
export function shouldShowJuniorHint({ isJunior, maturity, criteria }: ShareAssessment): boolean {
  return (
    isJunior &&
    maturity.applicable &&
    maturity.tier === "junior" &&
    criteria.every(({ signal }) => signal === "unknown")
  );
}

/** Stands where the sections would stand that can't be filled. */
export function JuniorHint() {
  const { t } = useTranslation();
  const axis = (text: ReactNode) => <JuniorHintAxisTag>{text}</JuniorHintAxisTag>;
  return (
    <Notice title={t("juniorHint.header")}>
      <p>
        <RichText i18nKey="juniorHint.para1" />
      </p>
      <p className="mt-2">
        <RichText i18nKey="juniorHint.para2" tags={{ action: axis, sector: axis }} />
      </p>
    </Notice>
  );
}

function JuniorHintAxisTag({ children }: { children: ReactNode }) {
  return <strong className="font-semibold">✨ {children}</strong>;
}
