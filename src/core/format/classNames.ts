import { type ClassValue, clsx } from "clsx";
import { twMerge } from "tailwind-merge";

/** Joins class names; among those that set the same property the last one wins. */
export function mergeClassNames(...classes: ClassValue[]): string {
  return twMerge(clsx(classes));
}
