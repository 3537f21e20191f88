/*
 * Catches errors thrown while its children are drawn, records them and offers ways on: try again,
 * reload, open the backups or send a report. A crash passes first through
 * getDerivedStateFromError, which brings up the error card, then through componentDidCatch, which
 * logs it and adds the component stack. The state decides what is drawn: the children without an
 * error, else the backups or the card.
 */
import { Check, ClipboardCopy, TriangleAlert } from "lucide-react";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { buildBugReport, buildBugReportMailto } from "../core/errors/bugReport";
import { recordError, redact, toError } from "../core/errors/errorJournal";
import { i18n } from "../i18n/i18n";
import { SUPPORT_EMAIL } from "../platform/product";
import { Button } from "../ui/Button";
import { fetchFailedPagesAgain, lazy } from "../ui/lazy";
import { RichText } from "../ui/RichText";

const BackupsOnly = lazy(() =>
  import("./BackupsOnly").then((module) => ({ default: module.BackupsOnly })),
);

interface CrashState {
  error: Error | null;
  showsBackups: boolean;
  /**
   * Null until componentDidCatch has run, because React hands the stack over only there. The card
   * must do without it at first.
   */
  componentStack: string | null;
  copied: boolean;
}

/**
 * Both the first state and the one that a retry returns to, so an old stack or a "copied" mark
 * doesn't outlive the crash it belongs to.
 */
const RUNNING: CrashState = {
  error: null,
  showsBackups: false,
  componentStack: null,
  copied: false,
};

/** Shows a way on instead of a blank page when drawing the application fails. */
export class ErrorBoundary extends Component<{ children: ReactNode }, CrashState> {
  override state = RUNNING;
  private copiedTimer: ReturnType<typeof setTimeout> | undefined;

  handleReset = () => {
    // Has to come before setState, which draws the children again: a page whose import failed
    // would otherwise meet the same failed import. If the cause of a crash is still there, the
    // children throw again and the card returns.
    fetchFailedPagesAgain();
    this.setState(RUNNING);
  };

  /** In case the data are what can't be drawn: they can be saved, and others restored. */
  handleOpenBackups = () => this.setState({ showsBackups: true });

  handleReload = () => window.location.reload();

  handleCopyReport = async () => {
    const { error, componentStack } = this.state;
    try {
      // The mark is set only after the write has succeeded, so a refused clipboard doesn't show as
      // copied.
      await navigator.clipboard.writeText(buildBugReport(error, { componentStack }).body);
    } catch {
      return; // the mail link and the selectable text remain
    }
    // Without this, a second click after 1.5 seconds would lose its mark half a second later, when
    // the first timer ends. Now it keeps the full two seconds.
    clearTimeout(this.copiedTimer);
    this.copiedTimer = setTimeout(() => this.setState({ copied: false }), 2000);
    this.setState({ copied: true });
  };

  static getDerivedStateFromError(error: unknown): Partial<CrashState> {
    // The backups are drawn by this boundary too. Should they fail, closing them here brings the
    // card with the new error instead of drawing the failing screen once more.
    return { error: toError(error), showsBackups: false };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    console.error(
      "[ErrorBoundary] Crash capturé :",
      redact(String(error)),
      "\nComponent stack:",
      componentStack,
    );
    // React's stack begins with a line break, so it is trimmed before the split; otherwise the
    // first piece would be empty. What remains is the innermost component, such as "at BrokenPage"
    // and its place.
    const component = componentStack?.trim().split("\n")[0]?.trim();
    recordError(error, {
      source: "rendu",
      ...(component ? { contexte: `Composant : ${component}` } : {}),
    });
    this.setState({ componentStack: componentStack ?? null });
  }

  override componentWillUnmount() {
    // A pending timer would otherwise set the state of a component that is gone.
    clearTimeout(this.copiedTimer);
  }

  override render() {
    const { error, showsBackups, componentStack, copied } = this.state;
    if (!error) return this.props.children;
    if (showsBackups) {
      // Leaving goes through the reset, so the application is tried again with whatever data were
      // restored, and the card isn't shown in between.
      return <BackupsOnly onLeave={this.handleReset} />;
    }
    // A class can't call the useTranslation hook, so the texts come from the shared instance.
    const t = i18n.t;
    return (
      <main className="flex min-h-full items-center justify-center overflow-y-auto p-4">
        <div className="w-full max-w-2xl space-y-6 rounded-xl border border-border bg-card p-6">
          <div className="flex gap-4">
            <TriangleAlert aria-hidden className="mt-1 shrink-0 text-warning" />
            <div>
              <h1 className="text-xl font-semibold">{t("errorBoundary.title")}</h1>
              <p className="mt-2 text-muted">{t("errorBoundary.body")}</p>
            </div>
          </div>
          <section className="rounded-lg border border-border bg-background p-4">
            <h2 className="text-sm font-medium text-muted">{t("errorBoundary.technicalDetail")}</h2>
            <pre className="mt-2 overflow-x-auto text-sm whitespace-pre-wrap">
              {redact(`${error.name}: ${error.message}`)}
            </pre>
            {componentStack && (
              <details className="mt-3 text-sm text-muted">
                <summary className="cursor-pointer py-2">
                  {t("errorBoundary.componentStack")}
                </summary>
                <pre className="max-h-48 overflow-auto text-xs">{componentStack}</pre>
              </details>
            )}
          </section>
          <div className="flex flex-wrap gap-2">
            <Button variant="primary" onClick={this.handleReset}>
              {t("errorBoundary.retry")}
            </Button>
            <Button onClick={this.handleReload}>{t("errorBoundary.reload")}</Button>
            <Button onClick={this.handleOpenBackups}>{t("damagedData.openBackups")}</Button>
            <a
              href={buildBugReportMailto(error, { componentStack })}
              className="inline-flex min-h-10 items-center rounded-lg border border-border bg-raised px-4 font-medium hover:border-field"
            >
              {t("errorBoundary.reportBug")}
            </a>
            <Button variant="ghost" data-testid="error-copy-report" onClick={this.handleCopyReport}>
              {copied ? <Check aria-hidden size={16} /> : <ClipboardCopy aria-hidden size={16} />}
              {t(copied ? "errorBoundary.copied" : "errorBoundary.copyReport")}
            </Button>
          </div>
          <p className="text-sm text-muted">
            {t("support.emailIntro")}{" "}
            <code data-testid="error-support-email" className="select-all text-text">
              {SUPPORT_EMAIL}
            </code>
          </p>
          <p className="text-sm text-muted">
            <RichText i18nKey="errorBoundary.hintBody" />
          </p>
        </div>
      </main>
    );
  }
}
