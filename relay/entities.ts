const ENTITIES = new Map([
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["apos", "'"],
  ["nbsp", " "],
]);

/** The characters that XML writes by name or number; an unknown name stays as it is. */
export function decodeEntities(text: string): string {
  return text
    .replace(/&#(\d+);/g, (_, code) => character(code))
    .replace(/&(\w{1,10});/g, (whole, name) => ENTITIES.get(name) ?? whole);
}

function character(code: string): string {
  const point = Number(code);
  return point > 0 && point <= 0x10ffff ? String.fromCodePoint(point) : "";
}
