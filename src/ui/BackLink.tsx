import { ArrowLeft } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { mergeClassNames } from "../core/format/classNames";
import { Button } from "./Button";

interface BackLinkProps {
  /** Where to go when the page was opened by its address. */
  fallback?: string | undefined;
  label?: string | undefined;
  className?: string | undefined;
}

export function BackLink({ fallback = "/synthese", label, className }: BackLinkProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const goBack = () => {
    // The router numbers the entries of its own: at 0, "back" would leave the application.
    if ((window.history.state?.idx ?? 0) > 0) navigate(-1);
    else navigate(fallback);
  };
  return (
    <Button
      data-testid="back-link"
      variant="ghost"
      size="sm"
      onClick={goBack}
      className={mergeClassNames("-ml-3", className)}
    >
      <ArrowLeft aria-hidden size={16} />
      {label ?? t("dialogs.common.back")}
    </Button>
  );
}
