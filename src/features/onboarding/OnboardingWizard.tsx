/*
 * Shows a tour in a dialog, one step at a time from a fixed list; some steps have a button to a
 * page, and the last one offers ways to start. The choice made on the first step decides whether
 * the whole list or a shorter one is shown. Each button that leaves the tour goes through one
 * function, which saves the settings, closes the dialog and only then navigates or launches what
 * was chosen. Texts are looked up under the step's key, so a step added to the list also needs its
 * translations.
 */
import {
  Bot,
  CalendarClock,
  Check,
  Compass,
  FileText,
  Flag,
  Globe,
  House,
  Lock,
  type LucideIcon,
  MonitorSmartphone,
  NotebookPen,
  Rocket,
  Scale,
  Telescope,
  Wallet,
} from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { mergeClassNames } from "../../core/format/classNames";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { i18n } from "../../i18n/i18n";
import { Badge } from "../../ui/Badge";
import { BrandLogo } from "../../ui/BrandLogo";
import { Button } from "../../ui/Button";
import { DialogFrame } from "../../ui/DialogFrame";
import { InvestmentDisclaimer } from "../../ui/InvestmentDisclaimer";
import { RichText } from "../../ui/RichText";
import { useSubmitOnce } from "../../ui/useSubmitOnce";

/** "all" is the stock-market tour, the longer one. */
type Path = "all" | "patrimoine";

/**
 * The key is the middle part of the step's translation keys, as in onboarding.s6.title, and it
 * also decides which steps get extra content such as the path choice or the ways to start.
 */
interface Step {
  key: string;
  icon: LucideIcon;
  /** Left out of the tour of those who follow their whole wealth. */
  isMarketOnly?: true;
  /** Where the step's button leads. */
  page?: string;
}

/**
 * The order here is the order of the tour; the keys only name texts and don't follow it. Of the
 * eleven steps five are for the market only, so the other path has six. The first step must belong
 * to both paths, since that is where the path is chosen, and the last one too, since it offers the
 * ways to start.
 */
const STEPS: readonly Step[] = [
  { key: "s0", icon: Flag },
  { key: "s1", icon: Rocket },
  { key: "s3", icon: Wallet, isMarketOnly: true, page: "/synthese" },
  { key: "wealth", icon: House, page: "/synthese" },
  { key: "s2", icon: Bot, page: "/parametres" },
  { key: "s4", icon: NotebookPen, isMarketOnly: true, page: "/comptes" },
  { key: "s5", icon: Scale, isMarketOnly: true, page: "/decisions" },
  { key: "s6", icon: Telescope, page: "/projection" },
  { key: "s7", icon: Globe, isMarketOnly: true, page: "/marches" },
  { key: "s8", icon: CalendarClock, isMarketOnly: true },
  { key: "s9", icon: Compass },
];

function stepsOf(path: Path): readonly Step[] {
  return path === "all" ? STEPS : STEPS.filter(({ isMarketOnly }) => !isMarketOnly);
}

/**
 * The demonstration and the AI import are optional: without its handler, the last step leaves that
 * choice out.
 */
export interface OnboardingWizardProps {
  open: boolean;
  onClose: () => void;
  onLaunchDemo?: (() => void) | undefined;
  onOpenAIImport?: (() => void) | undefined;
  /** Called when the tour is left before its last step. */
  onSkip?: (() => void) | undefined;
}

/** The first-run tour: what there is, and a choice of how to start. */
export function OnboardingWizard({ open, ...props }: OnboardingWizardProps) {
  // Mounted only while open, so that each opening starts again at the first step with the longer
  // path. Hiding it instead would keep the step and path of the last time.
  return open ? <Tour {...props} /> : null;
}

function Tour(props: Omit<OnboardingWizardProps, "open">) {
  const { onClose, onLaunchDemo, onOpenAIImport, onSkip } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [path, setPath] = useState<Path>("all");
  const [index, setIndex] = useState(0);
  // Worked out from the path at each render and not stored, so the list and the number of steps
  // can't disagree with the choice.
  const steps = stepsOf(path);
  // The path can change on the first step only, and the buttons stop at both ends, so the index
  // stays within the list. Should it ever lie outside, the final step's content is shown.
  const step = steps[index] ?? { key: "s9", icon: Compass };
  const isLast = index === steps.length - 1;

  // The order matters: the settings come first, so that what follows waits for them, and the next
  // action comes last, so that a page or the demonstration starts with the tour already closed. A
  // further click while this runs must not start it twice, which is what useSubmitOnce is for;
  // busy tells the frame meanwhile.
  const { submit: end, busy } = useSubmitOnce(async (next?: () => void, isSkipped?: boolean) => {
    // Spreading false or undefined adds no key, so wizardSkipped is passed only when the tour was
    // skipped, and never as false.
    await keepSettings({
      wizardSeen: true,
      onboardingVoie: path,
      ...(isSkipped && { wizardSkipped: true }),
    });
    if (isSkipped) onSkip?.();
    onClose();
    next?.();
  });
  // Serves closing, skipping, finishing and the empty start alike. Only the position tells them
  // apart: on step 3 of 11 the index is 2, not 10, so it counts as skipped; on the last step it
  // doesn't.
  const leave = () => end(undefined, !isLast);
  // Passes no skip mark, so going to a step's page counts as a finished tour even from the middle.
  const goTo = (page: string) => end(() => void navigate(page));
  const { icon: Icon, page } = step;

  // A long step read to its end would leave the next one scrolled down.
  const content = useRef<HTMLDivElement>(null);
  // The container stays the same element from one step to the next, so it can be scrolled to
  // before the new content is rendered. The call on scrollIntoView is optional because some DOM
  // implementations, such as jsdom, lack it.
  const showStep = (next: number) => {
    setIndex(next);
    content.current?.scrollIntoView?.({ block: "start" });
  };

  return (
    <DialogFrame
      open
      busy={busy}
      onClose={leave}
      title={<Progress current={index + 1} total={steps.length} />}
      footer={
        <>
          {index > 0 && (
            <Button
              type="button"
              variant="ghost"
              className="mr-auto"
              onClick={() => showStep(index - 1)}
            >
              {t("onboarding.chrome.prev")}
            </Button>
          )}
          {!isLast && (
            <Button
              type="button"
              variant="ghost"
              title={t("onboarding.chrome.skipTitle")}
              onClick={leave}
            >
              {t("onboarding.chrome.skip")}
            </Button>
          )}
          <Button
            type="button"
            variant={page ? "secondary" : "primary"}
            onClick={isLast ? leave : () => showStep(index + 1)}
          >
            {isLast && <Check aria-hidden size={16} />}
            {t(`onboarding.chrome.${isLast ? "finish" : "next"}`)}
          </Button>
        </>
      }
    >
      <div ref={content} className="scroll-mt-5 space-y-4 sm:min-h-104">
        <div className="flex flex-col items-center gap-3 text-center">
          {step.key === "s0" ? (
            <BrandLogo size="lg" />
          ) : (
            <Icon aria-hidden size={40} className="text-brand" />
          )}
          <h3 aria-live="polite" className="text-xl font-semibold">
            {t(`onboarding.${step.key}.title`)}
          </h3>
        </div>
        <StepTexts stepKey={step.key} />
        {step.key === "s0" && <PathChoice chosen={path} onChoose={setPath} />}
        {step.key === "s1" && <InvestmentDisclaimer />}
        {step.key === "s9" && (
          <StartChoices
            onDemo={onLaunchDemo && (() => end(onLaunchDemo))}
            onImport={() => goTo("/comptes")}
            onScreenshot={onOpenAIImport && (() => end(onOpenAIImport))}
            onEmpty={leave}
          />
        )}
        {page && (
          <div className="flex justify-center">
            <Button type="button" variant="primary" onClick={() => goTo(page)}>
              {t(`onboarding.${step.key}.cta`)}
            </Button>
          </div>
        )}
      </div>
    </DialogFrame>
  );
}

/**
 * Serves as the dialog's title. The count starts at 1, so the bar is never empty and is full on
 * the last step: step 3 of 6 gives 50 %. It is hidden from screen readers, as the text beside it
 * says the same.
 */
function Progress({ current, total }: { current: number; total: number }) {
  const { t } = useTranslation();
  return (
    <span className="flex min-h-7 items-center gap-3 text-base font-medium text-muted">
      <Compass aria-hidden size={16} className="text-brand" />
      {t("onboarding.chrome.stepProgress", { current, total })}
      <span aria-hidden className="h-1 flex-1 overflow-hidden rounded-full bg-raised">
        <span
          className="block h-full rounded-full bg-brand-vane transition-[width]"
          style={{ width: `${(current / total) * 100}%` }}
        />
      </span>
    </span>
  );
}

/**
 * The names a step's texts may have, in the order they are shown. A translation under another name
 * isn't picked up by these lists, so a fifth item would need "li5" here.
 */
const PARAGRAPHS = ["intro", "p1", "p2"];
const ITEMS = ["li1", "li2", "li3", "li4"];
const NOTES = ["note", "tip"];

/** Each step has some of these texts. */
function StepTexts({ stepKey }: { stepKey: string }) {
  const { t } = useTranslation();
  // Turns names into full keys and keeps those that have a translation: if a step has only "note",
  // NOTES gives just that one key. Without the filter, i18next would by default show the missing
  // key itself as text.
  const keysOf = (names: readonly string[]) =>
    names.map((name) => `onboarding.${stepKey}.${name}`).filter((key) => i18n.exists(key));
  // Kept apart so that its length can be tested: a step without items gets no empty list.
  const items = keysOf(ITEMS);
  return (
    <>
      {keysOf(PARAGRAPHS).map((key) => (
        <p key={key}>
          <RichText i18nKey={key} />
        </p>
      ))}
      {stepKey === "s1" && (
        <ul className="space-y-4">
          {FEATURES.map(({ name, icon }) => (
            <FeatureTile
              key={name}
              icon={icon}
              title={t(`onboarding.s1.${name}Title`)}
              description={t(`onboarding.s1.${name}Desc`)}
            />
          ))}
        </ul>
      )}
      {items.length > 0 && (
        <ul className="space-y-3">
          {items.map((key) => (
            <li key={key} className="text-muted">
              <RichText i18nKey={key} />
            </li>
          ))}
        </ul>
      )}
      {keysOf(NOTES).map((key) => (
        <p key={key} className="text-sm text-muted">
          <RichText i18nKey={key} />
        </p>
      ))}
      {keysOf(["hybrid"]).map((key) => (
        <p key={key} className="rounded-lg bg-raised px-4 py-3 text-sm text-muted">
          <RichText i18nKey={key} />
        </p>
      ))}
    </>
  );
}

/**
 * Each name is the start of two keys: "ifu" gives onboarding.s1.ifuTitle and
 * onboarding.s1.ifuDesc. StepTexts stands above this constant but reads it only when it renders,
 * by which time the module has been fully evaluated.
 */
const FEATURES = [
  { name: "zeroServer", icon: Lock },
  { name: "ifu", icon: FileText },
  { name: "planner", icon: Telescope },
  { name: "multiAi", icon: Bot },
  { name: "local", icon: MonitorSmartphone },
];

interface FeatureTileProps {
  icon: LucideIcon;
  title: string;
  description: string;
}

/**
 * Renders a list item, so it has to be placed inside a list. The icon is renamed with a capital
 * because JSX takes a lower-case tag for an HTML element.
 */
function FeatureTile({ icon: Icon, title, description }: FeatureTileProps) {
  return (
    <li className="flex gap-3">
      <Icon aria-hidden size={20} className="mt-0.5 shrink-0 text-brand" />
      <div>
        <p className="font-semibold">{title}</p>
        <p className="text-muted">{description}</p>
      </div>
    </li>
  );
}

interface ChoiceProps {
  label: ReactNode;
  description: string;
  /**
   * Left out for a choice that acts at once: React then omits aria-pressed, and the button isn't
   * announced as a toggle. False is different and means a toggle that is off.
   */
  isPressed?: boolean;
  onClick: () => void;
}

/**
 * Used both for the two paths, where one stays pressed, and for the ways to start, where a click
 * ends the tour.
 */
function Choice({ label, description, isPressed, onClick }: ChoiceProps) {
  return (
    <button
      type="button"
      aria-pressed={isPressed}
      onClick={onClick}
      className={mergeClassNames(
        "w-full rounded-lg border p-3 text-left transition-colors",
        isPressed ? "border-brand bg-brand-tint" : "border-border hover:border-field",
      )}
    >
      <span className="flex flex-wrap items-center gap-2 font-semibold">{label}</span>
      <span className="mt-0.5 block text-sm text-muted">{description}</span>
    </button>
  );
}

interface PathChoiceProps {
  chosen: Path;
  onChoose: (path: Path) => void;
}

/**
 * Keeps no state: the chosen path lives in Tour. A click changes it at once and stays on the first
 * step, while the progress goes from 1 / 11 to 1 / 6 or back.
 */
function PathChoice({ chosen, onChoose }: PathChoiceProps) {
  const { t } = useTranslation();
  // The path and the name of its texts are given separately because they differ for "all", whose
  // texts are stored under "invest".
  const choice = (path: Path, name: string) => (
    <Choice
      label={t(`onboarding.voie.${name}`)}
      description={t(`onboarding.voie.${name}Desc`)}
      isPressed={chosen === path}
      onClick={() => onChoose(path)}
    />
  );
  return (
    <fieldset>
      <legend className="mb-2 font-medium">{t("onboarding.voie.title")}</legend>
      <div className="grid gap-2 sm:grid-cols-2">
        {choice("all", "invest")}
        {choice("patrimoine", "patrimoine")}
      </div>
    </fieldset>
  );
}

/**
 * The handlers arrive already wrapped so that they save and close before they act; nothing here
 * needs to close the tour. An undefined one hides its choice, while the import and the empty start
 * are always there.
 */
interface StartChoicesProps {
  onDemo: (() => void) | undefined;
  onImport: () => void;
  onScreenshot: (() => void) | undefined;
  onEmpty: () => void;
}

function StartChoices({ onDemo, onImport, onScreenshot, onEmpty }: StartChoicesProps) {
  const { t } = useTranslation();
  // Covers the choices whose label is plain text. The demonstration is written out below because
  // its label also carries a badge.
  const choice = (name: string, onClick: () => void) => (
    <Choice
      label={t(`onboarding.s9.${name}Label`)}
      description={t(`onboarding.s9.${name}Desc`)}
      onClick={onClick}
    />
  );
  return (
    <div className="space-y-2">
      {onDemo && (
        <Choice
          label={
            <>
              {t("onboarding.s9.demoLabel")}
              <Badge variant="blue">{t("onboarding.s9.demoBadge")}</Badge>
            </>
          }
          description={t("onboarding.s9.demoDesc")}
          onClick={onDemo}
        />
      )}
      {choice("import", onImport)}
      {onScreenshot && choice("screenshot", onScreenshot)}
      {choice("empty", onEmpty)}
      <p className="text-sm text-muted">
        <RichText i18nKey="onboarding.s9.footer" />
      </p>
    </div>
  );
}
