/** Where the finance data service is reached. */
export interface ServiceHosts {
  /** Of its JSON API. */
  api: string;
  /** Of its public web site. */
  site: string;
  /** Host that asks European visitors for their consent before it lets them read. */
  consentHost: string;
  /** Gives the session's cookie to whoever asks, in case the consent page doesn't. */
  cookie: string;
  /** Redirects are followed on this domain only. */
  domain: string;
}

export const SERVICE_HOSTS: ServiceHosts = {
  api: "https://query1.finance.yahoo.com",
  site: "https://finance.yahoo.com",
  consentHost: "guce.yahoo.com",
  cookie: "https://fc.yahoo.com",
  domain: "yahoo.com",
};
