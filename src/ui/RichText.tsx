import { createElement, Fragment, type ReactNode } from "react";
import { useTranslation } from "react-i18next";

type TagRenderer = (children: ReactNode) => ReactNode;

export interface RichTextProps {
  /** Full dotted key, namespace first. */
  i18nKey: string;
  values?: Record<string, string | number> | undefined;
  /** Chooses the plural form; also the value of `{{count}}`. */
  count?: number | undefined;
  /** What each tag of the text becomes: `{ strong: (text) => <strong>{text}</strong> }`. */
  tags?: Record<string | number, TagRenderer> | undefined;
}

/** For the numbered tags: `tags={{ 0: bold, 3: bold }}`. */
export const bold: TagRenderer = (text) => (
  <strong className="font-semibold text-text">{text}</strong>
);

const DEFAULT_TAGS: Record<string, TagRenderer> = {
  strong: bold,
  b: (text) => <b className="font-semibold">{text}</b>,
  em: (text) => <em>{text}</em>,
  code: (text) => <code>{text}</code>,
  br: () => <br />,
};

/**
 * A catalogue text with tags. The template is parsed first and the values are put
 * in afterwards, so that a name typed by the user is never read as a tag.
 */
export function RichText({ i18nKey, values, count, tags }: RichTextProps) {
  const { t } = useTranslation();
  const shownValues: Record<string, string | number> = {
    ...values,
    ...(count !== undefined && { count }),
  };
  const template = t(i18nKey, { ...shownValues, skipInterpolation: true });
  return renderNodes(parseTemplate(template), shownValues, { ...DEFAULT_TAGS, ...tags });
}

type TemplateNode = string | { tag: string; children: TemplateNode[] };

function parseTemplate(template: string): TemplateNode[] {
  const root: TemplateNode[] = [];
  const openTags: { tag: string; children: TemplateNode[] }[] = [];
  const siblings = () => openTags.at(-1)?.children ?? root;

  let textStart = 0;
  for (const mark of template.matchAll(/<(\/?)(\w+) ?(\/?)>/g)) {
    const [whole, closing, tag = "", selfClosing] = mark;
    const hasPartner = closing
      ? openTags.at(-1)?.tag === tag
      : selfClosing || template.includes(`</${tag}>`, mark.index);
    if (!hasPartner) continue; // a bracket of the text itself
    if (mark.index > textStart) siblings().push(template.slice(textStart, mark.index));
    textStart = mark.index + whole.length;
    if (closing) {
      openTags.pop();
      continue;
    }
    const node = { tag, children: [] };
    siblings().push(node);
    if (!selfClosing) openTags.push(node);
  }
  if (textStart < template.length) siblings().push(template.slice(textStart));
  return root;
}

function renderNodes(
  nodes: TemplateNode[],
  values: Record<string, string | number>,
  tags: Record<string, TagRenderer>,
): ReactNode {
  const rendered = nodes.map((node) => {
    if (typeof node === "string") {
      return node.replace(/\{\{\s*(\w+)\s*\}\}/g, (_, name: string) => String(values[name] ?? ""));
    }
    const children = renderNodes(node.children, values, tags);
    return tags[node.tag]?.(children) ?? children;
  });
  return createElement(Fragment, null, ...rendered); // parts of one text need no keys
}
