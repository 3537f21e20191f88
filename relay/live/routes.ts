import type { Routes } from "../router";

export function liveRoutes(): Routes {
  return {};
}
