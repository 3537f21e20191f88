import { type ComponentProps, createContext, type ReactNode, useContext } from "react";

const LEVELS = ["h2", "h3", "h4", "h5", "h6"] as const;
type Level = (typeof LEVELS)[number];

const LevelContext = createContext<Level>("h2"); // the page's title is the h1

/** The title of a part that stands in pages, dialogs and other parts: its level follows from where. */
export function Heading(native: ComponentProps<"h2">) {
  const Level = useContext(LevelContext);
  return <Level {...native} />;
}

/** What a heading of that level stands over; without `level`, the next `Heading` around it. */
export function UnderHeading({ level, children }: { level?: Level; children: ReactNode }) {
  const around = useContext(LevelContext);
  const below = LEVELS[LEVELS.indexOf(level ?? around) + 1] ?? "h6";
  return <LevelContext value={below}>{children}</LevelContext>;
}
