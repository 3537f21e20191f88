import type { HttpClient, HttpOptions } from "./httpClient";
import { pauseAfter } from "./serviceClient";
import type { ServiceHosts } from "./serviceHosts";

const LONGEST_CRUMB = 39;
const MAX_REDIRECTS = 5;

type Query = Record<string, string>;

/**
 * Most of the service's answers need a "crumb": a short token that it gives to visitors
 * who hold its cookies, which European visitors only get past its consent page.
 */
export interface ServiceSession {
  fetchPublicJson(url: string, query: Query): Promise<unknown>;
  fetchWithCrumb(url: string, query: Query): Promise<unknown>;
  fetchCrumb(forceRefresh?: boolean): Promise<string | null>;
  acceptDataConsent(): Promise<void>;
}

export function createServiceSession(http: HttpClient, hosts: ServiceHosts): ServiceSession {
  const quotePage = `${hosts.site}/quote/AAPL`;
  const siteOrigin = new URL(hosts.site).origin;
  let heldCrumb: string | null = null;
  let runningCrumbRequest: Promise<string | null> | null = null;
  let pausedUntil = 0;

  async function fetchPublicJson(url: string, query: Query): Promise<unknown> {
    const headers = {
      Accept: "*/*",
      "Accept-Language": "en-US,en;q=0.9",
    };
    const { status, data } = await http(url, { query, headers, responseType: "json" });
    return status === 200 ? data : null;
  }

  async function fetchWithCrumb(url: string, query: Query): Promise<unknown> {
    const request = (crumb: string) =>
      http(url, {
        query: { ...query, crumb },
        headers: {
          Accept: "*/*",
          Origin: siteOrigin,
          Referer: hosts.site,
        },
        responseType: "json",
      });
    const crumb = await fetchCrumb();
    if (!crumb) return null;
    let answer = await request(crumb);
    if (answer.status === 401) {
      // Requests refused together must not each throw away the crumb that the first one renewed.
      const freshCrumb = await fetchCrumb(heldCrumb === crumb);
      if (!freshCrumb) return null;
      answer = await request(freshCrumb);
    }
    return answer.status === 200 ? answer.data : null;
  }

  async function fetchCrumb(forceRefresh = false): Promise<string | null> {
    if (forceRefresh) heldCrumb = null;
    if (heldCrumb) return heldCrumb;
    if (Date.now() < pausedUntil) return null;
    runningCrumbRequest ??= requestCrumb()
      .then((crumb) => {
        heldCrumb = crumb;
        return crumb;
      })
      .finally(() => {
        runningCrumbRequest = null;
      });
    return runningCrumbRequest;
  }

  /** Visitors without a cookie may pass for too many: only who is refused to the end waits. */
  async function requestCrumb(): Promise<string | null> {
    let pauseS = 0;
    const ask = async () => {
      const answer = await http(`${hosts.api}/v1/test/getcrumb`, {
        headers: {
          Accept: "*/*",
          Origin: siteOrigin,
          Referer: quotePage,
        },
        responseType: "text",
      });
      pauseS = pauseAfter(answer);
      return answer.status === 200 && isCrumb(answer.data) ? answer.data.trim() : null;
    };
    let crumb = await ask();
    for (const getCookie of [acceptDataConsent, takeCookie]) {
      if (crumb) return crumb;
      await getCookie();
      crumb = await ask();
    }
    if (!crumb) pausedUntil = Date.now() + pauseS * 1000;
    return crumb;
  }

  /** Filters against advertisements often block that host: it is only another chance. */
  async function takeCookie(): Promise<void> {
    await requestPage(hosts.cookie).catch(() => null);
  }

  async function acceptDataConsent(): Promise<void> {
    const gate = await redirectOf(quotePage);
    if (gate?.host !== hosts.consentHost) return;
    const form = await redirectOf(gate.href);
    if (!form?.href.includes("collectConsent")) return;

    const page = await readPage(form.href);
    if (!page) return;
    const answered = await redirectOf(page.url, {
      method: "POST",
      headers: {
        "Content-Type": "application/x-www-form-urlencoded",
        Accept: "text/html",
      },
      body: consentForm(page.html),
    });
    // Some are sent on and some get a page: either way the form counts.
    const back = answered && (await redirectOf(answered.href));
    await readPage(back?.href ?? quotePage); // sets the last cookies
  }

  /** Where an address sends its visitor on; nothing when that leaves the service's own hosts. */
  async function redirectOf(url: string, options: HttpOptions = {}): Promise<URL | null> {
    const { headers } = await requestPage(url, options);
    return redirectTarget(headers, url, hosts);
  }

  async function readPage(start: string): Promise<{ url: string; html: string } | null> {
    let url = start;
    for (let hop = 0; hop <= MAX_REDIRECTS; hop += 1) {
      const { headers, data } = await requestPage(url);
      if (!locationOf(headers)) return { url, html: typeof data === "string" ? data : "" };
      const next = redirectTarget(headers, url, hosts);
      if (!next) return null;
      url = next.href;
    }
    return null;
  }

  function requestPage(url: string, options: HttpOptions = {}) {
    return http(url, {
      headers: { Accept: "text/html,application/xhtml+xml" },
      responseType: "text",
      followRedirects: false,
      ...options,
    });
  }

  return { fetchPublicJson, fetchWithCrumb, fetchCrumb, acceptDataConsent };
}

function isCrumb(body: unknown): body is string {
  return (
    typeof body === "string" &&
    body.length > 0 &&
    body.length <= LONGEST_CRUMB &&
    !body.includes("<") &&
    !/too many/i.test(body)
  );
}

function locationOf(headers: Record<string, string>): string | undefined {
  return headers.Location ?? headers.location;
}

function redirectTarget(
  headers: Record<string, string>,
  from: string,
  { site, domain }: ServiceHosts,
): URL | null {
  const location = locationOf(headers);
  if (!location || !URL.canParse(location, from)) return null;
  const target = new URL(location, from);
  const isOwnHost = target.hostname === domain || target.hostname.endsWith(`.${domain}`);
  return isOwnHost && target.protocol === new URL(site).protocol ? target : null;
}

function consentForm(html: string): string {
  const fields = [...html.matchAll(/<input type="hidden" name="([^"]*)" value="([^"]*)">/g)];
  const pairs = fields.map(
    ([, name = "", value = ""]) =>
      `${encodeURIComponent(name)}=${encodeURIComponent(decodeReferences(value))}`,
  );
  return `${pairs.join("&")}&agree=agree&agree=agree`;
}

function decodeReferences(text: string): string {
  return text
    .replace(/&#x([0-9a-f]+);/gi, (_, code: string) =>
      String.fromCodePoint(Number.parseInt(code, 16)),
    )
    .replace(/&#(\d+);/g, (_, code: string) => String.fromCodePoint(Number(code)))
    .replaceAll("&amp;", "&");
}
