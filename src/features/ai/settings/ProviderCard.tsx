/*
 * Draws one list item that lets the user choose an AI provider, with a pencil beside it for
 * changing a stored key. The card holds no state: the parent says whether it is selected and has a
 * key, and gets the clicks back through two handlers. The provider's pricing picks the mark and
 * badge colour from PRICING_LOOKS, its id picks the translated texts, and KeyStatus turns the key
 * and the pricing into one of three status signs.
 */
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { Badge } from "../../../ui/Badge";
import { IconButton } from "../../../ui/IconButton";
import type { AiProvider } from "../providers";
import { PRICING_LOOKS } from "./pricing";

const TEXTS = "parametres.providerCard";

interface ProviderCardProps {
  info: AiProvider;
  selected: boolean;
  hasKey: boolean;
  onClick: () => void;
  onEdit?: (() => void) | undefined;
}

/** One AI provider to choose. The whole card is the button; changing its key stands apart. */
export function ProviderCard({ info, selected, hasKey, onClick, onEdit }: ProviderCardProps) {
  const { t } = useTranslation();
  const { mark, badge } = PRICING_LOOKS[info.pricing];
  // The pencil needs both a key to change and a handler. The same flag pads the heading row,
  // because the pencil is placed absolutely over its right end and would otherwise cover the
  // status.
  const isEditable = hasKey && onEdit !== undefined;
  // Root of the ids by which the button takes its name from the label alone and its description
  // from status and details. They must be unique on the page, so a provider can have one card at a
  // time.
  const id = `ai-provider-${info.id}`;
  return (
    <li className="relative">
      <button
        type="button"
        aria-pressed={selected}
        aria-labelledby={`${id}-name`}
        aria-describedby={`${id}-status ${id}-details`}
        onClick={onClick}
        className={mergeClassNames(
          "flex size-full flex-col gap-2 rounded-lg border p-4 pt-2 text-left transition-colors",
          selected ? "border-brand bg-brand-tint" : "border-border hover:border-field",
        )}
      >
        <span
          className={mergeClassNames(
            "flex min-h-10 items-center justify-between gap-2",
            isEditable && "pr-9",
          )}
        >
          <span
            id={`${id}-name`}
            className={mergeClassNames("font-semibold", selected && "text-brand")}
          >
            {info.emoji} {info.label}
          </span>
          <span id={`${id}-status`} className="shrink-0 text-xs text-muted">
            <KeyStatus hasKey={hasKey} isLocal={info.pricing === "local-free"} />
          </span>
        </span>
        <span id={`${id}-details`} className="flex flex-col gap-2 text-sm">
          <span className="flex flex-wrap gap-1.5">
            <Badge variant={badge}>
              {mark} {t(`aiProviders.${info.id}.pricingLabel`)}
            </Badge>
            {!info.supportsVision && (
              <Badge title={t(`${TEXTS}.noVisionTitle`)}>{t(`${TEXTS}.noVision`)}</Badge>
            )}
          </span>
          <span>{t(`aiProviders.${info.id}.description`)}</span>
          <em className="text-muted">{t(`aiProviders.${info.id}.qualityHint`)}</em>
        </span>
      </button>
      {isEditable && (
        <IconButton
          label={t(`${TEXTS}.editKey`, { provider: info.label })}
          onClick={onEdit}
          className="absolute top-2 right-2"
        >
          ✏️
        </IconButton>
      )}
    </li>
  );
}

function KeyStatus({ hasKey, isLocal }: { hasKey: boolean; isLocal: boolean }) {
  const { t } = useTranslation();
  // A key comes first, so a local provider that has one shows the check mark and not the lock.
  if (hasKey) {
    const configured = t(`${TEXTS}.keyConfigured`);
    return (
      <span title={configured} className="text-base text-gain">
        <span aria-hidden>✓</span>
        <span className="sr-only">{configured}</span>
      </span>
    );
  }
  if (isLocal) return <span title={t(`${TEXTS}.localNoKey`)}>🔒 {t(`${TEXTS}.localLabel`)}</span>;
  // Reached only by a provider that isn't local and has no key yet.
  return <span title={t(`${TEXTS}.noKeyTitle`)}>○ {t(`${TEXTS}.toConfigure`)}</span>;
}
