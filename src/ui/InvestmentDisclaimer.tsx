import { useTranslation } from "react-i18next";
import { Notice } from "./Notice";
import { useIsNarrowScreen } from "./useIsNarrowScreen";

interface InvestmentDisclaimerProps {
  variant?: "banner" | "compact";
  /** Two lines on a phone, where the whole text would fill the screen. A tap shows the rest. */
  foldable?: boolean;
}

/** Stands wherever an opinion on a security could be taken for advice. */
export function InvestmentDisclaimer({
  variant = "banner",
  foldable = false,
}: InvestmentDisclaimerProps) {
  const { t } = useTranslation();
  const isNarrow = useIsNarrowScreen();
  const text = t("common.investmentDisclaimer");
  if (variant === "compact") return <p className="text-sm text-muted">{text}</p>;
  return (
    <Notice>
      {foldable && isNarrow ? (
        <details className="group">
          <summary className="cursor-pointer list-none group-not-open:line-clamp-2">{text}</summary>
        </details>
      ) : (
        text
      )}
    </Notice>
  );
}
