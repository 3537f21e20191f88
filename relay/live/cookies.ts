/**
 * Keeps cookies in memory for the life of one jar: keep stores what a response's headers set, and
 * headerFor joins those that fit a host into one header for a later request.
 */
interface Cookie {
  domain: string;
  name: string;
  value: string;
}

/** Node keeps no cookies, and the finance data service gives nothing to visitors without. */
export function createCookieJar() {
  const cookies = new Map<string, Cookie>();

  function store(host: string, header: string): void {
    const [pair = "", ...attributes] = header.split(";").map((part) => part.trim());
    const separator = pair.indexOf("=");
    const attribute = (name: string) =>
      attributes
        .map((text) => text.split("="))
        .find(([key]) => key?.toLowerCase() === name)?.[1]
        ?.trim();
    const domain = attribute("domain")?.replace(/^\./, "").toLowerCase() || host;
    // A host may set cookies for itself or a domain above it: a.b.c may for b.c, but not for
    // x.b.c.
    if (separator < 1 || !belongsTo(host, domain)) return;
    const name = pair.slice(0, separator);
    const key = `${domain} ${name}`;
    const maxAge = attribute("max-age");
    // Without the attribute this is NaN, which compares as false, so the cookie stays.
    const expires = Date.parse(attribute("expires") ?? "");
    if ((maxAge !== undefined && Number(maxAge) <= 0) || expires <= Date.now()) cookies.delete(key);
    else cookies.set(key, { domain, name, value: pair.slice(separator + 1) });
  }

  return {
    keep(url: URL, headers: readonly string[]): void {
      for (const header of headers) store(url.hostname, header);
    },
    headerFor(url: URL): string {
      return [...cookies.values()]
        .filter(({ domain }) => belongsTo(url.hostname, domain))
        .map(({ name, value }) => `${name}=${value}`)
        .join("; ");
    },
  };
}

/**
 * The dot keeps xb.c from matching b.c.
 */
function belongsTo(host: string, domain: string): boolean {
  return host === domain || host.endsWith(`.${domain}`);
}
