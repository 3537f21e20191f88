import { useTranslation } from "react-i18next";
import { Notice } from "./Notice";

interface InvestmentDisclaimerProps {
  variant?: "banner" | "compact";
}

/** Stands wherever an opinion on a security could be taken for advice. */
export function InvestmentDisclaimer({ variant = "banner" }: InvestmentDisclaimerProps) {
  const { t } = useTranslation();
  const text = t("common.investmentDisclaimer");
  if (variant === "compact") return <p className="text-sm text-muted">{text}</p>;
  return <Notice>{text}</Notice>;
}
