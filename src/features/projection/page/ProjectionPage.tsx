/*
 * Builds the projection page once the stored wealth and liabilities have been read. OpenPage
 * creates a single projection object and passes it to all three tabs, so a setting changed in one
 * is seen by the others. The first tab sets the planner above the settings and their results. The
 * chosen tab and the backtest choices are held above the tab contents and so survive a switch.
 */
import {
  ArrowLeft,
  CalendarClock,
  ChevronDown,
  History,
  Landmark,
  PiggyBank,
  Spline,
  TrendingUp,
  TriangleAlert,
} from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useLocation, useNavigate, useSearchParams } from "react-router";
import { mergeClassNames } from "../../../core/format/classNames";
import { useReading } from "../../../core/storage/useReading";
import { useRateTexts } from "../../../core/tax/useFiscalRates";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { liabilitiesStore } from "../../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../../core/wealth/wealthStore";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { PageHeader } from "../../../ui/PageHeader";
import { RichText } from "../../../ui/RichText";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Tabs } from "../../../ui/Tabs";
import { DEFAULT_INITIAL_CAPITAL } from "../engine/perimeter";
import { AssumptionsCard } from "./AssumptionsCard";
import { BacktestTab } from "./BacktestTab";
import { Results } from "./Results";
import { SavedScenariosPanel } from "./SavedScenariosPanel";
import { TaxTab } from "./TaxTab";
import { INITIAL_BACKTEST } from "./useBacktest";
import { type Projection, useProjection } from "./useProjection";
import { OneOffEventsEditor } from "./widgets";

/**
 * The literal types kept by as const give the Tab type below. Each value is also the tab query
 * parameter, the end of a translation key and part of a test id, so renaming one touches all of
 * these.
 */
const TABS = [
  { value: "projection", Icon: TrendingUp },
  { value: "fiscalite", Icon: Landmark },
  { value: "backtest", Icon: History },
] as const;
type Tab = (typeof TABS)[number]["value"];

/** How long the capital lasts, how much to save, when one can stop working, and what the taxes take. */
export function ProjectionPage() {
  // Both hooks run before the test, which keeps their order fixed. One store still "running" holds
  // the page back; any other reading lets it open.
  const readings = [useReading(wealthStore), useReading(liabilitiesStore)];
  // The page proposes a withdrawal from the capital that it opens with: savings are part of it.
  return readings.includes("running") ? null : <OpenPage />;
}

function OpenPage() {
  const { t } = useTranslation();
  const [query] = useSearchParams();
  // The function runs at mount: a query of tab=backtest opens that tab, and an absent or unknown
  // value falls back to projection. Later clicks change this state but not the address.
  const [tab, setTab] = useState<Tab>(
    () => TABS.find(({ value }) => value === query.get("tab"))?.value ?? "projection",
  );
  // Kept here because BacktestTab unmounts when another tab is chosen. Its onChange sends partial
  // changes, merged over the current choices so that fields left out keep their values.
  const [backtest, setBacktest] = useState(INITIAL_BACKTEST);
  const projection = useProjection();
  return (
    <div className="space-y-6">
      <PageHeader
        back={<BackToOrigin />}
        title={t("projection.title")}
        subtitle={t("projection.subtitle")}
      />
      <Disclaimer />
      <Tabs
        label={t("projection.title")}
        tabs={TABS.map(({ value, Icon }) => ({
          value,
          icon: <Icon aria-hidden size={16} />,
          label: (
            <span data-testid={`projection-tab-${value}`}>{t(`projection.tabs.${value}`)}</span>
          ),
        }))}
        value={tab}
        onChange={setTab}
      >
        {tab === "projection" && <ProjectionTab projection={projection} />}
        {tab === "fiscalite" && <TaxTab projection={projection} />}
        {tab === "backtest" && (
          <BacktestTab
            projection={projection}
            choices={backtest}
            onChange={(changes) => setBacktest((current) => ({ ...current, ...changes }))}
          />
        )}
      </Tabs>
    </div>
  );
}

function ProjectionTab({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  // Below xl, the wrapper around Results uses display: contents, so its children become items of
  // the outer flex column and order-first lifts them above the settings. From xl on it is the
  // second grid column and sticks in view while the settings scroll.
  return (
    <div className="space-y-6">
      <Planner projection={projection} />
      <div className="flex flex-col gap-6 *:min-w-0 xl:grid xl:grid-cols-2 xl:items-start">
        <div className="space-y-6">
          <SavedScenariosPanel projection={projection} />
          <AssumptionsCard projection={projection} />
          <Card>
            <CardHeader>
              <CardTitle>{t("projection.sections.events")}</CardTitle>
            </CardHeader>
            <CardContent>
              <OneOffEventsEditor
                evenements={projection.state.evenements}
                onChange={(evenements) => projection.change({ evenements })}
              />
            </CardContent>
          </Card>
        </div>
        <div className="max-xl:contents max-xl:*:order-first xl:sticky xl:top-6 xl:space-y-6">
          <Results projection={projection} />
        </div>
      </div>
      <Limits />
    </div>
  );
}

/** To the page that led here, when one did. */
function BackToOrigin() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Router state is null when nothing was passed, hence the empty object. Its content is unchecked
  // at compile time, so from stays unknown until the typeof test narrows it; without a string
  // there is no button.
  const { from } = (useLocation().state ?? {}) as { from?: unknown };
  if (typeof from !== "string") return null;
  return (
    <button
      type="button"
      onClick={() => navigate(from)}
      className="mb-2 flex min-h-10 items-center gap-2 text-sm text-muted"
    >
      <ArrowLeft aria-hidden size={16} />
      {t("projection.backToOrigin")}
    </button>
  );
}

/**
 * Starts folded at each mount with its title still showing. It sits outside the tabs, so switching
 * tabs leaves it as it was.
 */
function Disclaimer() {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div className="rounded-lg border border-warning/40 bg-warning-tint">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex min-h-11 w-full items-center gap-3 px-4 py-2 text-left"
      >
        <TriangleAlert aria-hidden size={18} className="shrink-0 text-warning" />
        <b className="flex-1">{t("projection.disclaimer.title")}</b>
        <ChevronDown
          aria-hidden
          size={18}
          className={mergeClassNames("shrink-0 transition-transform", isOpen && "rotate-180")}
        />
      </button>
      {isOpen && (
        <p className="px-4 pb-3 text-sm">
          <RichText i18nKey="projection.disclaimer.body" tags={{ 1: (text) => <b>{text}</b> }} />
        </p>
      )}
    </div>
  );
}

/**
 * value is what state.mode holds, while name and hint are the ends of translation keys under
 * projection.planner, listed separately because they do not match it.
 */
const MODES = [
  { value: "simuler", name: "simulate", hint: "hintSimulate", Icon: Spline },
  { value: "epargner", name: "savings", hint: "hintSavings", Icon: PiggyBank },
  { value: "decrocher", name: "date", hint: "hintDate", Icon: CalendarClock },
] as const;

function Planner({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // A new mode is sent as a plan action through dispatch, unlike the plain field updates that go
  // through change.
  const { state, dispatch, perimeter } = projection;
  // Gives undefined for a mode that MODES does not list, so a new mode needs an entry there for
  // its button and its hint alike.
  const hint = MODES.find(({ value }) => value === state.mode)?.hint;
  // The notice needs both conditions: no override and nothing positive in the perimeter. An
  // override of 0 is a value in its own right, so it hides the notice, whereas null with 0 euros
  // included shows it.
  return (
    <div className="space-y-4">
      <Card className="space-y-3 p-4">
        <p className="font-medium">{t("projection.planner.question")}</p>
        <SegmentedSwitch
          label={t("projection.planner.question")}
          options={MODES.map(({ value, name, Icon }) => ({
            value,
            "data-testid": `projection-solve-${value}`,
            label: (
              <span className="flex items-center gap-2">
                <Icon aria-hidden size={16} />
                {t(`projection.planner.${name}`)}
              </span>
            ),
          }))}
          value={state.mode}
          onChange={(mode) => dispatch({ type: "plan", mode })}
        />
        <p className="text-sm text-muted">{t(`projection.planner.${hint}`)}</p>
      </Card>
      {state.capitalOverride === null && perimeter.includedEur <= 0 && (
        <div data-testid="projection-empty-state">
          <Notice title={t("projection.empty.title")}>
            {t("projection.empty.bodyPrefix")} <b>{format(DEFAULT_INITIAL_CAPITAL, 0)}</b>{" "}
            {t("projection.empty.bodyMiddle")} <b>{t("projection.empty.accountsTab")}</b>{" "}
            {t("projection.empty.bodySuffix")}
          </Notice>
        </div>
      )}
    </div>
  );
}

function Limits() {
  const { t } = useTranslation();
  const rateTexts = useRateTexts();
  // Passes the rate texts with every fragment, so that any of them can quote a rate; i18next
  // ignores values that a text does not use.
  const text = (name: string) => t(`projection.footer.${name}`, rateTexts);
  // Sentences are assembled from fragments so that bold parts can sit inside them. Where no space
  // is written between two fragments, the translation has to bring its own spacing or punctuation.
  return (
    <Card className="space-y-2 p-4 text-sm text-muted">
      <p>
        <b>{text("keepInMindTitle")}</b>
        {text("keepInMindIntro")}
      </p>
      <ul className="list-disc space-y-1 pl-5">
        <li>
          {text("limitTaxPrefix")} <b>{text("tax")}</b> {text("limitTaxMiddle")}{" "}
          <b>{text("taxTab")}</b> {text("limitTaxSuffix")}
        </li>
        <li>
          {text("limitInflationPrefix")} <b>{text("singleInflation")}</b> {text("and")}{" "}
          <b>{text("noCurrencyRisk")}</b>
          {text("limitInflationSuffix")}
        </li>
      </ul>
      <p>
        {text("elsewherePrefix")} <b>{text("alreadyInKvn")}</b>
        {text("elsewhereMid1")} <b>{text("yearByYearVolatility")}</b> {text("elsewhereMid2")}{" "}
        <b>{text("monteCarlo")}</b>
        {text("elsewhereMid3")} <b>{text("savingsPhase")}</b> {text("elsewhereMid4")}{" "}
        <b>{text("oneOffEvents")}</b> {text("elsewhereSuffix")}
      </p>
    </Card>
  );
}
