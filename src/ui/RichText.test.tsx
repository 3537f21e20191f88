/*
 * Checks RichText by rendering catalogue texts and comparing the exact HTML. The texts are
 * registered when the module loads, before any case runs, and each case then hands its fields to
 * the component as props.
 */
import { render } from "@testing-library/react";
import { expect, test } from "vitest";
import { i18n } from "../i18n/i18n";
import { RichText, type RichTextProps } from "./RichText";

i18n.addResources("fr", "translation", {
  "richText.bold": "Compte <strong>{{name}}</strong> fermé",
  "richText.nested": "<link>Ouvrir <code>.kvn</code></link><br/>puis",
  "richText.numbered": "Ex. <5>5:2</5> et <10>{{ratio}}</10>",
  "richText.unknown": "Format <qty> x </price>, <other>ici</other>",
  "richText.plural_one": "<b>{{count}}</b> ligne",
  "richText.plural_other": "<b>{{count}}</b> lignes",
});

/**
 * The expected html is what the DOM writes out, so a bracket kept as text comes back escaped. In
 * the case of brackets that enclose nothing, qty is never closed and price never opened, so both
 * stay as text; other is a proper pair without a renderer, so only its content remains.
 */
const cases: (RichTextProps & { name: string; html: string })[] = [
  {
    name: "a value is never read as a tag or as a placeholder",
    i18nKey: "richText.bold",
    values: { name: "<b>{{name}}</b> & $t(richText.nested)" },
    tags: { strong: (text) => <i>{text}</i> },
    html: "Compte <i>&lt;b&gt;{{name}}&lt;/b&gt; &amp; $t(richText.nested)</i> fermé",
  },
  {
    name: "tags lie in tags, and a line break stands alone",
    i18nKey: "richText.nested",
    tags: { link: (text) => <a href="#/parametres">{text}</a>, code: (text) => <u>{text}</u> },
    html: '<a href="#/parametres">Ouvrir <u>.kvn</u></a><br>puis',
  },
  {
    name: "tags may be numbers",
    i18nKey: "richText.numbered",
    values: { ratio: "1:2" },
    tags: { 5: (text) => <u>{text}</u>, 10: (text) => <i>{text}</i> },
    html: "Ex. <u>5:2</u> et <i>1:2</i>",
  },
  {
    name: "brackets that enclose nothing are text",
    i18nKey: "richText.unknown",
    html: "Format &lt;qty&gt; x &lt;/price&gt;, ici",
  },
  {
    name: "one",
    i18nKey: "richText.plural",
    count: 1,
    html: '<b class="font-semibold">1</b> ligne',
  },
  {
    name: "a million takes the plural",
    i18nKey: "richText.plural",
    values: { count: 1_000_000 },
    html: '<b class="font-semibold">1000000</b> lignes',
  },
];

// The name only titles the test and is kept out of the props. The match is exact, so changing the
// classes of a default tag breaks the plural cases.
test.each(cases)("$name", ({ name: _name, html, ...props }) => {
  const { container } = render(<RichText {...props} />);
  expect(container.innerHTML).toBe(html);
});
