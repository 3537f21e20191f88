/** What the finance reader is given to reach the network: the phone's bridge, or the relay's own. */
export type HttpClient = (url: string, options?: HttpOptions) => Promise<HttpAnswer>;

export interface HttpOptions {
  method?: "GET" | "POST";
  query?: Record<string, string>;
  headers?: Record<string, string>;
  body?: string;
  responseType?: "text" | "json";
  followRedirects?: boolean;
}

/** Every status is an answer; the client raises only when none came. */
export interface HttpAnswer {
  status: number;
  /** A text, or the parsed JSON. */
  data: unknown;
  headers: Record<string, string>;
}
