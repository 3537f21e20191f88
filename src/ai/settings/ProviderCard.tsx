/*
 * Shows one AI provider as a list item: its name, the state of its key, its pricing, a note when
 * it can't read images, and two texts in the chosen language. It keeps no state: the parent says
 * whether it is selected and has a key, and hears of clicks through `onClick` and `onEdit`.
 */
import { Pencil } from "lucide-react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { Badge } from "../../shell/ui/Badge";
import { IconButton } from "../../shell/ui/IconButton";
import { usePickLocalized } from "../localized";
import type { AiProvider } from "../providers";
import { PRICING_LOOKS } from "./pricing";

const TEXTS = "parametres.providerCard";

interface ProviderCardProps {
  info: AiProvider;
  selected: boolean;
  hasKey: boolean;
  onClick: () => void;
  /**
   * The pencil needs this and a key: with either missing it isn't drawn.
   */
  onEdit?: (() => void) | undefined;
}

/** One AI provider to choose. The whole card is the button; changing its key stands apart. */
export function ProviderCard({ info, selected, hasKey, onClick, onEdit }: ProviderCardProps) {
  const { t } = useTranslation();
  const pick = usePickLocalized();
  const { mark, badge } = PRICING_LOOKS[info.pricing];
  // The `li` is `relative` so that the button's `after:inset-0` layer fills it and takes a click
  // anywhere on the card. The pencil is `relative` too: being positioned and later in the markup,
  // it lies above that layer. It stands beside the button, not inside it, so editing the key
  // doesn't also select the card.
  return (
    <li
      className={mergeClassNames(
        "relative flex flex-col gap-2 rounded-lg border p-4 transition-colors",
        selected ? "border-brand bg-brand-tint" : "border-border hover:border-field",
      )}
    >
      <div className="flex min-h-10 items-center justify-between gap-2">
        <button
          type="button"
          aria-pressed={selected}
          onClick={onClick}
          className={mergeClassNames(
            "text-left font-semibold after:absolute after:inset-0 after:rounded-lg",
            selected && "text-brand",
          )}
        >
          {info.emoji} {info.label}
        </button>
        {hasKey && onEdit ? (
          <IconButton
            label={t(`${TEXTS}.editKey`, { provider: info.label })}
            onClick={onEdit}
            className="relative"
          >
            <Pencil aria-hidden size={16} />
          </IconButton>
        ) : null}
      </div>
      <div className="flex flex-wrap gap-1.5">
        <KeyStatus hasKey={hasKey} isLocal={info.pricing === "local-free"} />
        <Badge variant={badge}>
          {mark} {pick(info.pricingLabel, info.pricingLabelEn)}
        </Badge>
        {!info.supportsVision && (
          <Badge title={t(`${TEXTS}.noVisionTitle`)}>{t(`${TEXTS}.noVision`)}</Badge>
        )}
      </div>
      <p className="text-sm">{pick(info.description, info.descriptionEn)}</p>
      <p className="text-sm text-muted">{pick(info.qualityHint, info.qualityHintEn)}</p>
    </li>
  );
}

/**
 * The order counts: a key wins over being local, so a "local-free" provider that has a key gets
 * the green badge, and the lock is left for one without.
 */
function KeyStatus({ hasKey, isLocal }: { hasKey: boolean; isLocal: boolean }) {
  const { t } = useTranslation();
  if (hasKey) return <Badge variant="green">✓ {t(`${TEXTS}.keyConfigured`)}</Badge>;
  if (isLocal) {
    return <Badge title={t(`${TEXTS}.localNoKey`)}>🔒 {t(`${TEXTS}.localLabel`)}</Badge>;
  }
  return <Badge title={t(`${TEXTS}.noKeyTitle`)}>○ {t(`${TEXTS}.toConfigure`)}</Badge>;
}
