/*
 * Adds an optional popover to the label of a KpiCard. `label` and `info` are taken out of the
 * props before the rest is spread, so the spread can't replace the label built here.
 */
import type { ReactNode } from "react";
import { InfoPopover } from "../../../ui/InfoPopover";
import { KpiCard, type KpiCardProps } from "../../../ui/KpiCard";

interface StatCardProps extends KpiCardProps {
  label: string;
  /** Explains the figure, one tap away. */
  info?: { title: string; text: ReactNode };
}

export function StatCard({ label, info, ...card }: StatCardProps) {
  return (
    <KpiCard
      label={
        <span>
          {label}
          {info && (
            <InfoPopover label={info.title} className="normal-case">
              {info.text}
            </InfoPopover>
          )}
        </span>
      }
      {...card}
    />
  );
}
