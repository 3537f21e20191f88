import type { ReactNode } from "react";

interface StatTileProps {
  label: ReactNode;
  value: ReactNode;
  /** Of the value, where it belongs to a curve. */
  color?: string | undefined;
  "data-testid"?: string | undefined;
}

/** One figure among several in a `dl`. */
export function StatTile({ label, value, color, "data-testid": testId }: StatTileProps) {
  return (
    <div data-testid={testId} className="rounded-lg border border-border p-3">
      <dt className="text-xs text-muted">{label}</dt>
      <dd className="text-lg font-semibold tabular-nums" style={{ color }}>
        {value}
      </dd>
    </div>
  );
}
