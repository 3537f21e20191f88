/*
 * A dialog leads a new user through a list of steps, and the choice on the first one decides which
 * list. The component keeps the chosen path and an index into its steps; the key of the current
 * step selects the texts and the extra controls. Every way out goes through one function, which
 * saves the settings before it closes the dialog and starts what comes next. The smaller
 * components hold no state and report clicks through callbacks.
 */
import {
  Bot,
  CalendarClock,
  Check,
  Compass,
  Flag,
  Globe,
  House,
  type LucideIcon,
  NotebookPen,
  Rocket,
  Scale,
  Telescope,
  Wallet,
} from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { i18n } from "../../i18n/i18n";
import { BrandLogo } from "../layout/BrandLogo";
import { Badge } from "../ui/Badge";
import { Button } from "../ui/Button";
import { DialogFrame } from "../ui/DialogFrame";
import { InvestmentDisclaimer } from "../ui/InvestmentDisclaimer";
import { RichText } from "../ui/RichText";

/** "all" is the stock-market tour, the longer one. */
type Path = "all" | "patrimoine";

/**
 * The key is also part of the translation keys, as in "onboarding.s2.title", so a new step needs
 * its texts under the same name. A step with a page needs a "cta" text as well, for its button.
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
 * The place in this list is the place in the tour, whatever the number in the key: "s3" comes
 * before "s2". The long tour has eleven steps, and without the five for the market six remain.
 * Both tours begin with s0 and s1 and end with s9. The tour relies on this, since the path is
 * chosen on s0 and the start is chosen on s9.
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

/**
 * Filtering keeps the order, so the shorter tour shows its steps in the same sequence as the
 * longer one.
 */
export function stepsOf(path: Path): readonly Step[] {
  return path === "all" ? STEPS : STEPS.filter(({ isMarketOnly }) => !isMarketOnly);
}

export interface OnboardingWizardProps {
  open: boolean;
  onClose: () => void;
  /**
   * Without it, the last step doesn't offer the demo.
   */
  onLaunchDemo?: (() => void) | undefined;
  /**
   * Without it, the last step doesn't offer the start from a screenshot.
   */
  onOpenAIImport?: (() => void) | undefined;
  /** Called when the tour is left before its last step. */
  onSkip?: (() => void) | undefined;
}

/** The first-run tour: what there is, and a choice of how to start. */
export function OnboardingWizard({ open, ...props }: OnboardingWizardProps) {
  // Closing unmounts the tour and its state with it, so it opens again at the first step with the
  // path "all".
  return open ? <Tour {...props} /> : null;
}

function Tour(props: Omit<OnboardingWizardProps, "open">) {
  const { onClose, onLaunchDemo, onOpenAIImport, onSkip } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  // This is also what gets saved when the user leaves without having chosen.
  const [path, setPath] = useState<Path>("all");
  // The index counts within the steps of the chosen path. It stays valid when the path changes,
  // because the choice is shown on the first step alone, where the index is 0.
  const [index, setIndex] = useState(0);
  const steps = stepsOf(path);
  // The buttons keep the index within the list. The fallback satisfies the type of an indexed
  // access and matches the last step.
  const step = steps[index] ?? { key: "s9", icon: Compass };
  const isLast = index === steps.length - 1;
  // Counted from 1, for the text and the bar: the third of six steps fills half of it.
  const number = index + 1;

  // The settings are awaited first, so if saving fails the dialog stays open and no callback runs.
  // The dialog is closed before next is called, so a page or another dialog doesn't open beneath
  // it. wizardSkipped is left out, not set to false, when the tour wasn't skipped.
  const end = async (next?: () => void, isSkipped = false) => {
    await portfolioStore.getState().updateSettings({
      wizardSeen: true,
      onboardingVoie: path,
      ...(isSkipped && { wizardSkipped: true }),
    });
    if (isSkipped) onSkip?.();
    onClose();
    next?.();
  };
  // Closing the dialog, skipping and finishing all come here, and the position decides what it
  // means. On the last step even closing the dialog counts as having finished.
  const leave = () => end(undefined, !isLast);
  // Following a button to a page isn't treated as skipping, even in the middle of the tour: onSkip
  // isn't called and wizardSkipped isn't written.
  const goTo = (page: string) => end(() => void navigate(page));
  const { icon: Icon, page } = step;

  return (
    <DialogFrame
      open
      onClose={leave}
      title={t(`onboarding.${step.key}.title`)}
      description={
        <span className="flex items-center gap-3">
          {t("onboarding.chrome.stepProgress", { current: number, total: steps.length })}
          <span aria-hidden className="h-1 flex-1 overflow-hidden rounded-full bg-raised">
            <span
              className="block h-full rounded-full bg-brand-vane transition-[width]"
              style={{ width: `${(number / steps.length) * 100}%` }}
            />
          </span>
        </span>
      }
      footer={
        <>
          {index > 0 && (
            <Button
              type="button"
              variant="ghost"
              className="mr-auto"
              onClick={() => setIndex(index - 1)}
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
            variant="primary"
            onClick={isLast ? leave : () => setIndex(index + 1)}
          >
            {isLast && <Check aria-hidden size={16} />}
            {t(`onboarding.chrome.${isLast ? "finish" : "next"}`)}
          </Button>
        </>
      }
    >
      <div className="space-y-4">
        {step.key === "s0" ? (
          <div className="flex justify-center">
            <BrandLogo size="lg" />
          </div>
        ) : (
          <Icon aria-hidden size={32} className="text-brand" />
        )}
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
        {page && <Button onClick={() => goTo(page)}>{t(`onboarding.${step.key}.cta`)}</Button>}
      </div>
    </DialogFrame>
  );
}

/**
 * These lists hold names that a step may have, in the order in which they are shown. A text under
 * another name wouldn't appear.
 */
const PARAGRAPHS = ["intro", "p1", "p2"];
const ITEMS = ["li1", "li2", "li3", "li4"];
const NOTES = ["note", "hybrid", "tip"];
/**
 * These belong to step s1 and aren't checked for existence, so each needs both a "Title" and a
 * "Desc" text.
 */
const TILES = ["zeroServer", "ifu", "planner", "multiAi", "local"];

/** Each step has some of these texts. */
function StepTexts({ stepKey }: { stepKey: string }) {
  const { t } = useTranslation();
  // A missing translation would be shown as its bare key, so names without a text are dropped
  // here.
  const keysOf = (names: readonly string[]) =>
    names.map((name) => `onboarding.${stepKey}.${name}`).filter((key) => i18n.exists(key));
  // Kept in a variable so that no empty list is rendered for a step without items.
  const items = keysOf(ITEMS);
  return (
    <>
      {keysOf(PARAGRAPHS).map((key) => (
        <p key={key}>
          <RichText i18nKey={key} />
        </p>
      ))}
      {stepKey === "s1" && (
        <ul className="space-y-3">
          {TILES.map((tile) => (
            <li key={tile}>
              <p className="font-semibold">{t(`onboarding.s1.${tile}Title`)}</p>
              <p className="text-muted">{t(`onboarding.s1.${tile}Desc`)}</p>
            </li>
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
        <p key={key} className="rounded-lg bg-raised px-4 py-3 text-sm text-muted">
          <RichText i18nKey={key} />
        </p>
      ))}
    </>
  );
}

/**
 * The label is a node and not a string, because the demo puts a badge beside its text.
 */
interface ChoiceProps {
  label: ReactNode;
  description: string;
  isHighlighted?: boolean;
  /**
   * Left undefined for a choice that acts at once: React then omits aria-pressed and the button
   * isn't announced as a toggle.
   */
  isPressed?: boolean;
  onClick: () => void;
}

/**
 * Highlighted and pressed look the same. The difference is in aria-pressed alone.
 */
function Choice({ label, description, isHighlighted, isPressed, onClick }: ChoiceProps) {
  return (
    <button
      type="button"
      aria-pressed={isPressed}
      onClick={onClick}
      className={mergeClassNames(
        "w-full rounded-lg border p-3 text-left transition-colors",
        isHighlighted || isPressed
          ? "border-brand bg-brand-tint"
          : "border-border hover:border-field",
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

function PathChoice({ chosen, onChoose }: PathChoiceProps) {
  const { t } = useTranslation();
  // The path and the name of its texts are given separately because they differ for "all", whose
  // texts are called "invest".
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
 * An undefined callback hides its choice. Import and the empty start are offered in any case.
 */
interface StartChoicesProps {
  onDemo: (() => void) | undefined;
  onImport: () => void;
  onScreenshot: (() => void) | undefined;
  /**
   * Receives the tour's own way of leaving, which on the last step ends it as finished.
   */
  onEmpty: () => void;
}

function StartChoices({ onDemo, onImport, onScreenshot, onEmpty }: StartChoicesProps) {
  const { t } = useTranslation();
  // Builds the choices that have just two texts. The demo is written out below because of its
  // badge and its highlight.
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
          isHighlighted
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
