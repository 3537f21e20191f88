import { vi } from "vitest";

/** The day as the application counts it: where the user is. Noon in London is tomorrow in Auckland. */
export const setDay = (day: string) => vi.setSystemTime(`${day}T12:00`);
