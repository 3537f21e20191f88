/** Made by the build from its own dependencies. */
declare module "virtual:credits" {
  export interface CreditEntry {
    name: string;
    version: string;
    license: string;
    repository?: string;
  }
  export const OPEN_SOURCE_CREDITS: readonly CreditEntry[];
  export const LICENSE_COUNTS: readonly { license: string; count: number }[];
  export const CREDITS_TOTAL: number;
}
