/*
 * Measures a line of text against the frame around it and scales it down with a CSS transform when
 * it is too wide. Inside a group, each text reports its own ratio, and all are drawn at the
 * smallest one; outside, each follows its own. A change in the size of frame or text triggers a
 * new measurement.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { mergeClassNames } from "../core/format/classNames";

/**
 * 80 available for 100 needed gives 0.8. It never enlarges, and a frame without width, such as a
 * hidden one, counts as fitting.
 */
export function shrinkRatio(availableWidth: number, neededWidth: number): number {
  if (availableWidth <= 0 || neededWidth <= availableWidth) return 1;
  return availableWidth / neededWidth;
}

interface FitGroup {
  scale: number;
  report: (id: string, scale: number) => void;
}

const FitGroupContext = createContext<FitGroup | null>(null);

/** Figures of one rank shrink together: two sizes in a row would look like two ranks. */
export function FitTogether({ children }: { children: ReactNode }) {
  const [scales, setScales] = useState<Readonly<Record<string, number>>>({});
  const report = useCallback((id: string, scale: number) => {
    // Returning the same object spares a render when nothing has changed.
    setScales((current) => ((current[id] ?? 1) === scale ? current : { ...current, [id]: scale }));
  }, []);
  // The 1 also covers a group in which nobody has reported yet.
  const scale = Math.min(1, ...Object.values(scales));
  const group = useMemo(() => ({ scale, report }), [scale, report]);
  return <FitGroupContext value={group}>{children}</FitGroupContext>;
}

interface AutoFitTextProps {
  children: ReactNode;
  className?: string | undefined;
  id?: string | undefined;
  "data-testid"?: string | undefined;
}

/** One line that shrinks rather than wrap or be cut: half a figure is a wrong figure. */
export function AutoFitText({ children, className, ...names }: AutoFitTextProps) {
  const frame = useRef<HTMLDivElement>(null);
  const text = useRef<HTMLSpanElement>(null);
  const id = useId();
  const group = useContext(FitGroupContext);
  const report = group?.report;
  const [ownScale, setScale] = useState(1);
  const scale = group ? Math.min(group.scale, ownScale) : ownScale;

  useLayoutEffect(() => {
    report?.(id, ownScale);
    // A text that goes away must no longer keep the others small.
    return () => report?.(id, 1);
  }, [report, id, ownScale]);

  useLayoutEffect(() => {
    const rescale = () => {
      if (!frame.current || !text.current) return;
      // offsetWidth ignores transforms, so the scale applied doesn't distort the next measurement.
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
