/*
 * Shows the privacy policy in a dialog, in the reader's language. The policy is data: each section
 * holds blocks, and `PrivacyBlockView` draws a paragraph, list, table or note according to `kind`.
 * Their strings are short pieces of Markdown that all pass through `Inline`, so bold, links and
 * French spacing work the same in a sentence, a bullet or a cell. The introduction, the titles and
 * the table headers are shown as they stand, without Markdown.
 */
import { Info, Mail, ShieldCheck } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import Markdown, { type Components } from "react-markdown";
import { formatDateAs } from "../../../core/format/dates";
import { bindFrenchPunctuation } from "../../../i18n/frenchSpaces";
import { APP_VERSION, SUPPORT_EMAIL } from "../../../platform/product";
import { DialogFrame } from "../../../ui/DialogFrame";
import { fadeHiddenSide } from "../../../ui/fadeHiddenSide";
import { Notice } from "../../../ui/Notice";
import {
  PRIVACY_LAST_UPDATE,
  PRIVACY_MIN_VERSION,
  type PrivacyBlock,
  type PrivacyPolicy,
} from "./policy";
import { PRIVACY_POLICY_EN } from "./policyEn";
import { PRIVACY_POLICY_FR } from "./policyFr";

export function PrivacyDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t, i18n } = useTranslation();
  // Read on each render, so an open dialog follows a change of language.
  const { intro, tldr, sections } = getPrivacyPolicy(i18n.language);
  // The keys are the names by which the translated line refers to the two versions, so they can't
  // be renamed here alone.
  const versions = { minVersion: PRIVACY_MIN_VERSION, currentVersion: APP_VERSION };
  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      size="lg"
      focusField={false}
      cancelLabel={null}
      title={
        <span className="flex items-center gap-2">
          <ShieldCheck aria-hidden size={18} className="text-brand" />
          {t("privacyDialog.title")}
        </span>
      }
      description={
        <span className="text-sm">
          {t("privacyDialog.lastUpdate", { date: formatPolicyDate(PRIVACY_LAST_UPDATE) })}
          {" · "}
          {t("privacyDialog.applicableFrom", versions)}
        </span>
      }
    >
      <p>{intro}</p>
      <section className="mt-4 rounded-lg border border-brand/40 bg-brand-tint p-4">
        <h3 className="mb-2 flex items-center gap-2 text-sm font-semibold text-brand uppercase">
          <Info aria-hidden size={16} />
          {t("privacyDialog.tldr")}
        </h3>
        <BulletList items={tldr} />
      </section>
      {sections.map(({ id, title, body }) => (
        <section key={id} id={id} className="mt-8 space-y-3">
          <h3 className="text-lg font-semibold">{title}</h3>
          {body.map((block, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a fixed text
            <PrivacyBlockView key={index} block={block} />
          ))}
        </section>
      ))}
      <footer className="mt-8 flex gap-3 rounded-lg border border-border p-4">
        <Mail aria-hidden size={18} className="mt-px shrink-0 text-orange" />
        <div className="min-w-0">
          <p className="font-medium">{t("privacyDialog.question")}</p>
          <p className="text-sm wrap-break-word text-muted">
            {t("privacyDialog.contactPrefix")} <code className="font-mono">{SUPPORT_EMAIL}</code>
            {t("privacyDialog.contactSuffix")}
          </p>
        </div>
      </footer>
    </DialogFrame>
  );
}

/**
 * The prefix takes in "en-GB" as well as "en". Any other language, or none, gets the French text.
 */
export function getPrivacyPolicy(language?: string): PrivacyPolicy {
  return language?.startsWith("en") ? PRIVACY_POLICY_EN : PRIVACY_POLICY_FR;
}

/**
 * The month is written out, so day and month can't be mistaken for each other between languages.
 */
function formatPolicyDate(day: string): string {
  return formatDateAs(day, { day: "numeric", month: "long", year: "numeric" });
}

/**
 * Each kind needs its own case. A block of a new kind would pass through the switch and leave
 * nothing on the page.
 */
function PrivacyBlockView({ block }: { block: PrivacyBlock }) {
  switch (block.kind) {
    case "p":
      return (
        <p className="text-muted">
          <Inline>{block.text}</Inline>
        </p>
      );
    case "ul":
      return <BulletList items={block.items} />;
    case "table":
      return <PolicyTable {...block} />;
    case "note":
      return (
        <Notice tone={block.tone === "warn" ? "warning" : "info"}>
          <Inline>{block.text}</Inline>
        </Notice>
      );
  }
}

/**
 * The text of an item is its key, so no two items of one list may be the same.
 */
function BulletList({ items }: { items: readonly string[] }) {
  return (
    <ul className="list-disc space-y-1.5 pl-5 text-muted marker:text-brand">
      {items.map((item) => (
        <li key={item}>
          <Inline>{item}</Inline>
        </li>
      ))}
    </ul>
  );
}

/**
 * The props are taken from the block type itself, so they follow any change to it. Keys are texts
 * here too: headers must differ from each other, rows in their first cell, and cells within their
 * row.
 */
function PolicyTable({ headers, rows }: Extract<PrivacyBlock, { kind: "table" }>) {
  return (
    <div ref={fadeHiddenSide} className="overflow-x-auto rounded-lg border border-border">
      <table className="w-full text-left text-sm">
        <thead className="bg-raised">
          <tr>
            {headers.map((header) => (
              <th key={header} className="px-3 py-2 font-semibold">
                {header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="divide-y divide-border align-top text-muted">
          {rows.map((cells) => (
            <tr key={cells[0]}>
              {cells.map((cell) => (
                <td key={cell} className="px-3 py-2">
                  <Inline>{cell}</Inline>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

const INLINE: Components = {
  // Markdown wraps even a single word in a paragraph. It is unwrapped here because the callers
  // bring their own p, li or td, and a p inside a p is not valid HTML.
  p: ({ children }) => children,
  strong: ({ children }) => <strong className="font-semibold text-text">{children}</strong>,
  // Unlike the chapters, the policy keeps react-markdown's own check of addresses, which lets
  // `https:` and `mailto:` through and empties those with a scheme it doesn't accept.
  a: ({ href = "", children }) => <PolicyLink href={href}>{children}</PolicyLink>,
};

function Inline({ children }: { children: string }) {
  const { i18n } = useTranslation();
  // Done on the source, before parsing, as Markdown takes a single string.
  const text = i18n.language === "fr" ? bindFrenchPunctuation(children) : children;
  return <Markdown components={INLINE}>{text}</Markdown>;
}

function PolicyLink({ href, children }: { href: string; children: ReactNode }) {
  // A mail address opens the mail program, so a new tab could be left behind empty. Other links
  // open in their own tab, which keeps the dialog in place, and `noopener` gives the new page no
  // handle on this one.
  const target = href.startsWith("mailto:") ? {} : { target: "_blank", rel: "noopener noreferrer" };
  return (
    <a href={href} {...target} className="text-brand underline underline-offset-2">
      {children}
    </a>
  );
}
