import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { mergeClassNames } from "../core/format/classNames";

export function shrinkRatio(availableWidth: number, neededWidth: number): number {
  if (availableWidth <= 0 || neededWidth <= availableWidth) return 1;
  return availableWidth / neededWidth;
}

export interface AutoFitTextProps {
  children: ReactNode;
  className?: string | undefined;
  id?: string | undefined;
  "data-testid"?: string | undefined;
}

/** One line that shrinks rather than wrap or be cut: half a figure is a wrong figure. */
export function AutoFitText({ children, className, ...names }: AutoFitTextProps) {
  const frame = useRef<HTMLDivElement>(null);
  const text = useRef<HTMLSpanElement>(null);
  const [scale, setScale] = useState(1);

  useLayoutEffect(() => {
    const rescale = () => {
      if (!frame.current || !text.current) return;
      setScale(shrinkRatio(frame.current.clientWidth, text.current.offsetWidth));
    };
    rescale();
    if (typeof ResizeObserver === "undefined" || !frame.current || !text.current) return;
    const observer = new ResizeObserver(rescale);
    observer.observe(frame.current);
    observer.observe(text.current); // its content or the font may change
    return () => observer.disconnect();
  }, []);

  return (
    <div {...names} ref={frame} className={mergeClassNames("w-full overflow-hidden", className)}>
      <span
        ref={text}
        className="inline-block origin-left whitespace-nowrap"
        style={scale < 1 ? { transform: `scale(${scale})` } : undefined}
      >
        {children}
      </span>
    </div>
  );
}
