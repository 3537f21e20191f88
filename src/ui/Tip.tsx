/*
 * Draws a short muted paragraph led by an icon, with `variante` choosing both icon and colour. The
 * icon is hidden from assistive technology, so the text has to carry the meaning alone.
 */
import { Lightbulb, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

/**
 * The keys type `variante`, so an entry added here becomes a permitted value.
 */
const VARIANTS = {
  astuce: { Icon: Lightbulb, iconClass: "text-brand" },
  garde: { Icon: TriangleAlert, iconClass: "text-warning" },
} as const;

interface TipProps {
  variante?: keyof typeof VARIANTS | undefined;
  className?: string | undefined;
  tailleIcone?: number | undefined;
  children: ReactNode;
}

export function Tip({ variante = "astuce", className = "", tailleIcone = 13, children }: TipProps) {
  const { Icon, iconClass } = VARIANTS[variante];
  return (
    <p className={mergeClassNames("text-sm text-muted", className)}>
      <Icon
        aria-hidden
        size={tailleIcone}
        className={mergeClassNames("mr-1.5 inline-block align-[-0.125em]", iconClass)}
      />
      {children}
    </p>
  );
}
