/*
 * Turns the market state that comes with a quote into a status with a label, a description and a
 * colour, and shows it as a small badge that opens an explanation. marketStatusInfo does the
 * translation from state to status by two lookups and can be used without the badge. A state it
 * doesn't know gives undefined, and the badge then renders nothing.
 */
import { Popover } from "radix-ui";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { i18n } from "../../i18n/i18n";
import { LAYERS, useAppContainer } from "../../ui/container";

/**
 * The keys also make up the MarketStatus type and the translation keys, so a new status needs its
 * texts under marketStatus as well.
 */
const STATUSES = {
  open: "text-gain",
  pre: "text-warning",
  post: "text-orange",
  closed: "text-muted",
} as const;

type MarketStatus = keyof typeof STATUSES;

/**
 * Several states share a status: PREPRE and PRE both count as before the opening, POST and
 * POSTPOST as after the close.
 */
const STATUS_OF_STATE: Record<string, MarketStatus> = {
  REGULAR: "open",
  PRE: "pre",
  PREPRE: "pre",
  POST: "post",
  POSTPOST: "post",
  CLOSED: "closed",
};

interface MarketStatusInfo {
  key: MarketStatus;
  label: string;
  description: string;
  color: string;
}

export function marketStatusInfo(marketState: string | undefined): MarketStatusInfo | undefined {
  // "POSTPOST" gives "post", hence the colour text-orange and the texts under marketStatus.post. A
  // missing or unlisted state finds no key.
  const key = STATUS_OF_STATE[marketState ?? ""];
  if (!key) return undefined;
  return {
    key,
    label: i18n.t(`marketStatus.${key}.label`),
    description: i18n.t(`marketStatus.${key}.description`),
    color: STATUSES[key],
  };
}

interface MarketStatusBadgeProps {
  marketState: string | undefined;
  showLabel?: boolean;
  /** To hide the label where there is no room for it. */
  labelClassName?: string;
}

/** Whether the instrument's market trades now, with an explanation behind it. */
export function MarketStatusBadge({
  marketState,
  showLabel = true,
  labelClassName,
}: MarketStatusBadgeProps) {
  const { t } = useTranslation();
  const container = useAppContainer();
  const status = marketStatusInfo(marketState);
  if (!status) return null;
  const { label, description, color } = status;
  // Used in the trigger and in the popover; bg-current gives it the text colour of whatever
  // surrounds it.
  const dot = <span aria-hidden className="size-1.5 shrink-0 rounded-full bg-current" />;
  // React events bubble through a portal to the component's parents, so the content stops its
  // clicks; otherwise one in the explanation would also trigger a clickable row around the badge.
  return (
    <Popover.Root>
      <Popover.Trigger
        aria-label={t("marketStatus.badgeAria", { label })}
        className={mergeClassNames(
          "relative inline-flex items-center gap-1 text-xs whitespace-nowrap after:absolute after:-inset-2.5",
          color,
        )}
      >
        {dot}
        {showLabel && <span className={labelClassName}>{label}</span>}
      </Popover.Trigger>
      <Popover.Portal container={container}>
        <Popover.Content
          aria-label={label}
          sideOffset={6}
          collisionPadding={12}
          onClick={(event) => event.stopPropagation()}
          className={mergeClassNames(
            "w-75 max-w-[calc(100vw-24px)] space-y-2 rounded-xl border border-border bg-card p-4 text-sm shadow-xl outline-none",
            LAYERS.floating,
          )}
        >
          <p className={mergeClassNames("flex items-center gap-2 font-semibold", color)}>
            {dot}
            {label}
          </p>
          <p>{description}</p>
          <p className="text-xs text-muted">{t("marketStatus.badgeFooter")}</p>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
