/*
 * Draws the settings page and decides which tab is open. At the start a known tab in the address
 * wins, then the last clicked one, then "api"; later a click or a new query changes it. A click is
 * kept in localStorage but leaves the address alone. The data tab stays mounted once it was
 * opened, while the others exist only as long as they are chosen.
 */
import {
  Database,
  Info,
  KeyRound,
  type LucideIcon,
  Settings,
  SlidersHorizontal,
} from "lucide-react";
import { type ComponentType, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useLocation, useSearchParams } from "react-router";
import { ApiTab } from "../../features/ai/settings/ApiTab";
import { NoticeLine } from "../../ui/NoticeLine";
import { PageHeader } from "../../ui/PageHeader";
import { Tabs } from "../../ui/Tabs";
import { AboutTab } from "./AboutTab";
import { DataTab } from "./DataTab";
import { PreferencesTab } from "./PreferencesTab";

/**
 * A key is at once the value in the address, the stored value and a part of the translation keys,
 * so a renamed one is no longer found under its old name. Their order is the order of the tabs.
 */
const SETTINGS_TABS = {
  api: { icon: KeyRound, content: ApiTab },
  preferences: { icon: SlidersHorizontal, content: PreferencesTab },
  data: { icon: Database, content: DataTab },
  about: { icon: Info, content: AboutTab },
} satisfies Record<string, { icon: LucideIcon; content: ComponentType }>;

type SettingsTab = keyof typeof SETTINGS_TABS;

/** The tab that the user clicked last, on this device. */
const LAST_TAB = "kvn:settingsTab";

/**
 * The id comes from the address or from storage and can be anything. hasOwn also refuses inherited
 * names such as "toString", which the in operator would accept.
 */
function asTab(id: string | null): SettingsTab | undefined {
  return id !== null && Object.hasOwn(SETTINGS_TABS, id) ? (id as SettingsTab) : undefined;
}

function readLastTab(): SettingsTab | undefined {
  try {
    return asTab(localStorage.getItem(LAST_TAB));
  } catch {
    return undefined;
  }
}

function keepLastTab(tab: SettingsTab): void {
  try {
    localStorage.setItem(LAST_TAB, tab);
  } catch {
    // the next visit starts on the first tab
  }
}

export function ParametresPage() {
  const { t } = useTranslation();
  const [query] = useSearchParams();
  const { hash } = useLocation();
  const [tab, setTab] = useState<SettingsTab>(
    () => asTab(query.get("tab")) ?? readLastTab() ?? "api",
  );

  // A click doesn't change the query, so this doesn't run then and can't undo it. A missing or
  // unknown tab leaves the open one as it is.
  useEffect(() => {
    const askedTab = asTab(query.get("tab"));
    if (askedTab) setTab(askedTab);
  }, [query]);

  const [hasOpenedData, setHasOpenedData] = useState(false);
  // Set while drawing, so React draws again at once with DataTab in place. Nothing sets it back:
  // leaving the tab only hides it.
  if (tab === "data" && !hasOpenedData) setHasOpenedData(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab may hold the anchor
  useEffect(() => {
    if (!hash) return;
    // The short wait lets the content of a newly opened tab get into the document first. Another
    // tab or anchor cancels it, and an id that isn't found does nothing.
    const timer = setTimeout(() => {
      const named = document.getElementById(hash.slice(1));
      named?.scrollIntoView({ behavior: "smooth", block: "center" });
      named?.focus({ preventScroll: true }); // a button waits to be pressed
    }, 50);
    return () => clearTimeout(timer);
  }, [tab, hash]);

  const choose = (chosen: SettingsTab) => {
    setTab(chosen);
    keepLastTab(chosen);
  };
  const Content = SETTINGS_TABS[tab].content;
  return (
    <div className="space-y-4">
      <PageHeader
        title={
          <span className="flex items-center gap-2">
            <Settings aria-hidden size={20} className="text-muted" />
            {t("parametres.pageTitle")}
          </span>
        }
        subtitle={t("parametres.pageSubtitle")}
      />
      <NoticeLine />
      <Tabs
        label={t("parametres.pageTitle")}
        tabs={(Object.keys(SETTINGS_TABS) as SettingsTab[]).map((id) => {
          const Icon = SETTINGS_TABS[id].icon;
          return {
            value: id,
            label: t(`parametres.tabs.${id}.label`),
            hint: t(`parametres.tabs.${id}.desc`),
            icon: <Icon aria-hidden size={16} />,
          };
        })}
        value={tab}
        onChange={choose}
      >
        {/* A running backup, a chosen file and a PIN outlive a look at another tab. */}
        {hasOpenedData && (
          <div hidden={tab !== "data"}>
            <DataTab />
          </div>
        )}
        {tab !== "data" && <Content />}
      </Tabs>
    </div>
  );
}
