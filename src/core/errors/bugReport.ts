import { i18n } from "../../i18n/i18n";
import {
  APP_VERSION,
  BUILD_COMMIT,
  BUILD_DATE,
  BUILD_NUMBER,
  SUPPORT_EMAIL,
} from "../../platform/product";
import { redact } from "./redact";

const BROWSER_MAX = 200;
const STACK_MAX = 600;
const SUBJECT_NAME_MAX = 40;

interface ReportExtras {
  componentStack?: string | null;
}

export function buildInfoString(): string {
  return [`#${BUILD_NUMBER}`, BUILD_COMMIT, BUILD_DATE].join(" · ");
}

function truncateWithNote(text: string, max: number): string {
  if (text.length <= max) return text;
  return text.slice(0, max) + i18n.t("bugReport.truncated", { n: text.length - max });
}

function pageRoute(): string {
  if (typeof window === "undefined") return "inconnue";
  return window.location.pathname + window.location.search;
}

/** What the user sends by his own mail; without an error it is a report of his own making. */
export function buildBugReport(
  error?: Error | null,
  { componentStack }: ReportExtras = {},
): { subject: string; body: string } {
  const t = i18n.t;
  const name = redact(error?.name) || "Error";
  const title = error
    ? t("bugReport.subjectBug", { name: name.slice(0, SUBJECT_NAME_MAX) })
    : t("bugReport.subjectProactive");
  const browser = globalThis.navigator?.userAgent ?? "inconnu";
  const lines = [
    t("bugReport.intro"),
    "",
    "",
    "",
    "---",
    "",
    t("bugReport.techHeader"),
    "",
    `- ${t("bugReport.version")} : ${APP_VERSION}`,
    `- ${t("bugReport.build")} : ${buildInfoString()}`,
    `- ${t("bugReport.route")} : ${pageRoute()}`,
    `- ${t("bugReport.timestamp")} : ${new Date().toISOString()}`,
    `- ${t("bugReport.browser")} : ${truncateWithNote(browser, BROWSER_MAX)}`,
  ];
  if (error) lines.push("", `- ${t("bugReport.errorLabel")} : ${name} : ${redact(error.message)}`);
  if (error?.stack) {
    lines.push("", t("bugReport.stackTrace"), truncateWithNote(redact(error.stack), STACK_MAX));
  }
  if (componentStack) {
    const stack = truncateWithNote(redact(componentStack), STACK_MAX);
    lines.push("", t("bugReport.componentStack"), stack);
  }
  return { subject: `[KVN ${APP_VERSION}] ${title}`, body: lines.join("\n") };
}

export function buildBugReportMailto(error?: Error | null, extras?: ReportExtras): string {
  const { subject, body } = buildBugReport(error, extras);
  const fields = `subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
  return `mailto:${SUPPORT_EMAIL}?${fields}`;
}
