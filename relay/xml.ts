import sax from "sax";

/** The texts within an element by the names of what holds them, in lower case and without prefix. */
type XmlTexts = ReadonlyMap<string, string>;

interface XmlRows {
  rows: XmlTexts[];
  /** What stands outside of the rows, such as the cover of a form. */
  cover: XmlTexts;
}

/** Reads the elements of one name; a text that isn't quite XML gives those that were closed. */
export function readXmlRows(text: string, rowName: string): XmlRows {
  const rows: XmlTexts[] = [];
  const cover = new Map<string, string>();
  const name = rowName.toLowerCase();
  let row: Map<string, string> | undefined;
  let content = "";
  parse(text, {
    onOpen: (opened) => {
      content = "";
      if (opened === name) row = new Map();
    },
    onText: (part) => {
      content += part;
    },
    onClose: (closed) => {
      if (closed === name) {
        if (row) rows.push(row);
        row = undefined;
      } else {
        const texts = row ?? cover;
        if (!texts.has(closed)) texts.set(closed, content.trim());
      }
      content = "";
    },
  });
  return { rows, cover };
}

/** What a reader sees of a text with HTML in it, on one line. */
export function plainText(markup: string): string {
  const parts: string[] = [];
  parse(markup, { onText: (part) => parts.push(part) });
  return parts.join(" ").replace(/\s+/g, " ").trim();
}

interface Events {
  onOpen?: (name: string) => void;
  onText: (text: string) => void;
  onClose?: (name: string) => void;
}

function parse(text: string, { onOpen, onText, onClose }: Events): void {
  const withoutPrefix = (name: string) => name.slice(name.indexOf(":") + 1);
  const parser = sax.parser(false, { lowercase: true, position: false });
  parser.onerror = () => parser.resume();
  parser.onopentag = ({ name }) => onOpen?.(withoutPrefix(name));
  parser.ontext = onText;
  parser.oncdata = onText;
  parser.onclosetag = (name) => onClose?.(withoutPrefix(name));
  // The root holds a text with several elements side by side, and the end of the line a last "&".
  parser.write(`<text>${text}\n`).close();
}
