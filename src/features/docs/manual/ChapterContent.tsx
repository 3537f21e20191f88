/*
 * Turns the Markdown of one chapter into page elements. The text is first rid of emoji and passed
 * through `withPublishedAddresses`, and in French through `bindFrenchPunctuation` as well; all
 * this happens on the source, before it is parsed. `ELEMENTS` gives the look of each element,
 * while links go to `ChapterAnchor`, which needs the caller's callback. There `readLink` decides
 * whether a link becomes plain text, a button for another chapter, a web link or a struck-out
 * note.
 */
import { ExternalLink } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import Markdown, { type Components } from "react-markdown";
import remarkGfm from "remark-gfm";
import { bindFrenchPunctuation } from "../../../i18n/frenchSpaces";
import { withPublishedAddresses } from "../../../platform/product";
import { fadeHiddenSide } from "../../../ui/fadeHiddenSide";
import { readLink, stripEmoji } from "./markdown";
import { pictureAddress } from "./pictures";

/**
 * Adds tables and the other GitHub extensions. No plugin for raw HTML is among them, so
 * react-markdown makes no element of a tag written in a chapter.
 */
const PLUGINS = [remarkGfm];

interface ChapterContentProps {
  text: string;
  onInternalLink: (chapterId: string) => void;
}

export function ChapterContent({ text, onInternalLink }: ChapterContentProps) {
  const { i18n } = useTranslation();
  const shown = withPublishedAddresses(stripEmoji(text));
  return (
    <Markdown
      remarkPlugins={PLUGINS}
      // Links are sorted by `readLink`, which lets none through but web pages and chapters.
      urlTransform={(address) => address}
      components={{
        ...ELEMENTS,
        // Stands here and not in `ELEMENTS` because it hands on `onInternalLink`, which only this
        // component knows.
        a: ({ href, children }) => (
          <ChapterAnchor href={href} onInternalLink={onInternalLink}>
            {children}
          </ChapterAnchor>
        ),
      }}
    >
      {i18n.language === "fr" ? bindFrenchPunctuation(shown) : shown}
    </Markdown>
  );
}

/**
 * Headings go down one level, from `#` as h2 to `####` as h5, so a chapter brings no h1 of its
 * own. Elements without an entry here get react-markdown's plain rendering.
 */
const ELEMENTS: Components = {
  h1: ({ children }) => <h2 className="mb-4 text-2xl font-semibold">{children}</h2>,
  h2: ({ children }) => (
    <h3 className="mt-10 mb-4 border-b border-border pb-2 text-xl font-semibold">{children}</h3>
  ),
  h3: ({ children }) => <h4 className="mt-8 mb-3 text-lg font-semibold">{children}</h4>,
  h4: ({ children }) => <h5 className="mt-6 mb-2 font-semibold">{children}</h5>,
  p: ({ children }) => <p className="my-3 text-[0.9375rem] leading-relaxed">{children}</p>,
  ul: ({ children }) => <ul className="my-3 list-disc space-y-1.5 pl-6">{children}</ul>,
  ol: ({ children }) => <ol className="my-3 list-decimal space-y-1.5 pl-6">{children}</ol>,
  li: ({ children }) => (
    <li className="text-[0.9375rem] leading-relaxed marker:text-muted">{children}</li>
  ),
  strong: ({ children }) => <strong className="font-semibold">{children}</strong>,
  // The class "language-…" is there only for a fenced block that names its language. A fence
  // without one takes the second branch, like code within a sentence.
  code: ({ className, children }) =>
    className?.includes("language-") ? (
      <code className="block font-mono text-sm whitespace-pre-wrap">{children}</code>
    ) : (
      <code className="rounded bg-brand-tint px-1 py-0.5 font-mono text-sm text-brand">
        {children}
      </code>
    ),
  // The child selectors take tint and padding off a block whose fence names no language, since
  // `code` has styled it as inline.
  pre: ({ children }) => (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what it can reach
      tabIndex={0}
      className="my-4 overflow-x-auto rounded-lg border border-border bg-background p-4 [&>code]:bg-transparent [&>code]:p-0"
    >
      {children}
    </pre>
  ),
  blockquote: ({ children }) => (
    <blockquote className="my-4 rounded-r-lg border-l-4 border-brand bg-brand-tint px-4 py-1 italic">
      {children}
    </blockquote>
  ),
  // A wide table scrolls inside this box, so it doesn't push the whole page sideways.
  table: ({ children }) => (
    <div
      ref={fadeHiddenSide}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what it can reach
      tabIndex={0}
      className="my-4 overflow-x-auto rounded-lg border border-border"
    >
      <table className="w-full text-left align-top">{children}</table>
    </div>
  ),
  th: ({ children }) => (
    <th className="bg-raised px-2 py-2 text-xs sm:px-3 font-semibold text-muted uppercase">
      {children}
    </th>
  ),
  td: ({ children }) => (
    <td className="min-w-20 border-t border-border px-2 py-2 align-top wrap-normal sm:min-w-28 sm:px-3">
      {children}
    </td>
  ),
  hr: () => <hr className="my-10 border-border" />,
  // A picture that isn't among the built files leaves its alternative text in place of a broken
  // image.
  img: ({ src, alt = "" }) => {
    const address = pictureAddress(src);
    return address ? (
      <img src={address} alt={alt} className="mx-auto max-w-full rounded-lg border border-border" />
    ) : (
      <span className="text-muted">{alt}</span>
    );
  },
};

function ChapterAnchor({
  href,
  onInternalLink,
  children,
}: {
  href: string | undefined;
  onInternalLink: (chapterId: string) => void;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  // The chapter pattern is tried before the web one, so a web address that contains a name like
  // "06-fiscalite-fr.md" opens the chapter too.
  const link = readLink(href);
  switch (link.kind) {
    case "text":
      return children;
    // A button, because the page changes chapter through the callback. The id isn't checked here:
    // for one that no chapter has, the page opens its default chapter.
    case "chapter":
      return (
        <button
          type="button"
          onClick={() => onInternalLink(link.id)}
          className="inline text-left font-medium text-brand underline decoration-brand/50 underline-offset-2"
        >
          {children}
        </button>
      );
    case "web":
      return (
        <a
          href={link.address}
          target="_blank"
          rel="noopener noreferrer"
          className="font-medium text-brand underline decoration-brand/50 underline-offset-2"
        >
          {children}
          <ExternalLink aria-hidden size={13} className="ml-1 inline align-baseline" />
        </a>
      );
    // Whatever is neither a chapter nor http(s) ends here, such as "../plan.md" or a `javascript:`
    // address. It gets no href, and the tooltip names the target.
    case "unavailable":
      return (
        <span
          title={t("aide.internalDocUnavailable", { href: link.href })}
          className="text-muted line-through"
        >
          {children}
        </span>
      );
  }
}
