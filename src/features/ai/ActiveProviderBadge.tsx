/*
 * Shows the current AI provider on a button whose menu switches to another one or leads to the
 * settings. The provider and its key come from useAiConfig, while each menu row reads the settings
 * and usage records itself to show its own key state and last 24 hours. Choosing a row writes
 * aiProvider through keepSettings, or opens the key settings if that provider has no key. A
 * missing key also changes the button's colours, tooltip and status.
 */
import { Check, Settings } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { getFormatLocale } from "../../core/format/locale";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Menu, MenuItem, MenuLabel, MenuSeparator } from "../../ui/Menu";
import { getApiKey, useAiConfig } from "./config";
import { AI_PROVIDERS, type AiProvider, findProvider, shortLabel } from "./providers";
import { usageLast24h } from "./usage/usage";
import { usageStore } from "./usage/usageStore";

const TEXTS = "activeProviderBadge";
/**
 * Used both by the settings entry and by rows without a key, so the two lead to the same tab.
 */
const KEYS_TAB = "/parametres?tab=api";

export function formatBadgeTokenCount(count: number): string {
  // Counts below 1000 are shown exactly, without a unit.
  if (count < 1000) return String(count);
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)} M`;
  // One decimal below 10 000, none from there on: 1234 gives "1.2 k" and 12 345 gives "12 k".
  // Millions have already returned above.
  return `${(count / 1000).toFixed(count < 10_000 ? 1 : 0)} k`;
}

interface ActiveProviderBadgeProps {
  /**
   * "compact" has no room for a status text, so it marks a missing key with a dot and takes the
   * tooltip as its accessible name. "full" spells the status out.
   */
  variant: "compact" | "full";
  className?: string;
}

/** Names the AI that analyses will use, and switches to another one. */
export function ActiveProviderBadge({ variant, className }: ActiveProviderBadgeProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { provider, apiKey } = useAiConfig();
  // An id that isn't in the provider list is shown as it stands.
  const label = findProvider(provider)?.label ?? provider;
  // A key made of blanks counts as missing, here and in the rows below.
  const hasKey = apiKey.trim() !== "";
  const tooltip = t(`${TEXTS}.${hasKey ? "tooltipActive" : "tooltipNoKey"}`, { label });
  return (
    <Menu
      align={variant === "compact" ? "end" : "start"}
      className="min-w-65"
      trigger={
        <button
          type="button"
          title={tooltip}
          aria-label={variant === "compact" ? tooltip : undefined}
          className={mergeClassNames(
            "inline-flex min-h-10 items-center gap-2 rounded-lg border text-sm font-medium transition-colors",
            variant === "compact" ? "max-w-24 px-2" : "w-full justify-between px-3",
            hasKey
              ? "border-border text-muted hover:text-text"
              : "border-warning/50 bg-warning-tint text-warning",
            className,
          )}
        >
          <span className="truncate">{shortLabel(label)}</span>
          {variant === "compact" && !hasKey && (
            <span
              title={t(`${TEXTS}.keyMissingDot`)}
              className="size-2 shrink-0 rounded-full bg-warning"
            />
          )}
          {variant === "full" && (
            <span className={hasKey ? "text-gain" : undefined}>
              {t(`${TEXTS}.${hasKey ? "statusActive" : "statusKeyShort"}`)}
            </span>
          )}
        </button>
      }
    >
      <MenuLabel>{t(`${TEXTS}.switchHeader`)}</MenuLabel>
      {AI_PROVIDERS.map((info) => (
        <ProviderItem key={info.id} info={info} isActive={info.id === provider} />
      ))}
      <MenuSeparator />
      <MenuItem onSelect={() => navigate(KEYS_TAB)}>
        <Settings aria-hidden size={16} />
        {t(`${TEXTS}.settingsLink`)}
      </MenuItem>
    </Menu>
  );
}

function ProviderItem({ info, isActive }: { info: AiProvider; isActive: boolean }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const settings = useStore(portfolioStore, (state) => state.settings);
  const records = useStore(usageStore, (state) => state.records);
  const hasKey = getApiKey(settings, info.id).trim() !== "";
  // Summed for this provider alone. Rows with zero tokens show no usage, even if requests were
  // counted.
  const { tokens, requests } = usageLast24h(records, info.id);
  // Without a key the choice only navigates and leaves the setting as it was, so picking such a
  // provider doesn't make it the current one. The active row is disabled and doesn't get here.
  const choose = () => {
    if (!hasKey) void navigate(KEYS_TAB);
    else void keepSettings({ aiProvider: info.id });
  };
  return (
    <MenuItem onSelect={choose} disabled={isActive}>
      <span className="min-w-0 flex-1 truncate">{shortLabel(info.label)}</span>
      {tokens > 0 && (
        <span
          title={t(`${TEXTS}.usageTooltip`, {
            tokens: tokens.toLocaleString(getFormatLocale()),
            count: requests,
          })}
          className="text-xs text-muted tabular-nums"
        >
          {formatBadgeTokenCount(tokens)} · 24h
        </span>
      )}
      <span className={mergeClassNames("flex items-center gap-1 text-xs", statusColor())}>
        {isActive && <Check aria-hidden size={14} />}
        {t(`${TEXTS}.${statusKey()}`)}
      </span>
    </MenuItem>
  );

  // A function declaration is hoisted, so the JSX above can call it although it stands after the
  // return. The missing key is tested first: an active provider without a key is shown as lacking
  // it, not as active. A "local-free" provider likewise needs a non-blank value from getApiKey to
  // be shown as local.
  function statusKey(): string {
    if (!hasKey) return "statusKeyShort";
    if (isActive) return "statusActive";
    return info.pricing === "local-free" ? "statusLocal" : "statusKeyOk";
  }

  // Tests in the same order as statusKey, so that colour and text agree. Local and keyed providers
  // share one colour.
  function statusColor(): string {
    if (!hasKey) return "text-warning";
    return isActive ? "text-brand" : "text-gain";
  }
}
