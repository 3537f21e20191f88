import { CircleAlert, CircleCheck, Info, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

const TONES = {
  info: { Icon: Info, box: "border-info/40 bg-info-tint", icon: "text-info" },
  success: { Icon: CircleCheck, box: "border-gain/40 bg-gain-tint", icon: "text-gain" },
  warning: { Icon: TriangleAlert, box: "border-warning/40 bg-warning-tint", icon: "text-warning" },
  error: { Icon: CircleAlert, box: "border-loss/40 bg-loss-tint", icon: "text-loss" },
} as const;

interface NoticeProps {
  tone?: keyof typeof TONES | undefined;
  title?: ReactNode;
  children?: ReactNode;
  /** Buttons under the text. */
  action?: ReactNode;
  /** The text brings its own emoji or icon. */
  withoutIcon?: boolean | undefined;
  /** An error that was there before the user did anything: nothing scrolls to it or reads it out. */
  isStanding?: boolean | undefined;
  className?: string | undefined;
}

/** A box in the page, close to what it speaks of. An error is also read out when it appears. */
export function Notice({
  tone = "info",
  title,
  children,
  action,
  withoutIcon = false,
  isStanding = false,
  className,
}: NoticeProps) {
  const { Icon, box, icon } = TONES[tone];
  return (
    <div
      role={tone === "error" && !isStanding ? "alert" : undefined}
      className={mergeClassNames(
        "flex gap-3 rounded-lg border px-4 py-3 text-base text-text",
        box,
        className,
      )}
    >
      {!withoutIcon && <Icon aria-hidden size={18} className={`mt-px shrink-0 ${icon}`} />}
      <div className="min-w-0 flex-1">
        {title && <p className="font-semibold">{title}</p>}
        {children}
        {action && <div className="mt-3 flex flex-wrap gap-2">{action}</div>}
      </div>
    </div>
  );
}
