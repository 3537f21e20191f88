/*
 * Draws a bordered box and the padded parts that go in it, each a thin wrapper that passes the
 * caller's props on and merges the caller's classes after its own. The box hands nothing down to
 * its parts, so a card may leave out the header or the title.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { Heading } from "./Heading";

export function Card({ className, ...native }: ComponentProps<"div">) {
  return (
    <div
      {...native}
      className={mergeClassNames("rounded-xl border border-border bg-card", className)}
    />
  );
}

Card.displayName = "Card";

export function CardHeader({ className, ...native }: ComponentProps<"div">) {
  return <div {...native} className={mergeClassNames("border-b border-border p-4", className)} />;
}

export function CardContent({ className, ...native }: ComponentProps<"div">) {
  return <div {...native} className={mergeClassNames("p-4", className)} />;
}

export function CardTitle({ className, ...native }: ComponentProps<"h2">) {
  return (
    <Heading
      {...native}
      className={mergeClassNames("text-lg font-semibold text-text", className)}
    />
  );
}
