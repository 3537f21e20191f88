/*
 * Renders the display components in jsdom, which lays nothing out, so widths are faked by
 * replacing getters on `HTMLElement.prototype` and the observer that reports them is stubbed. Ages
 * run on a fake clock that each step moves by hand. The French texts on screen serve as evidence,
 * and mocks show what was drawn or reported to the caller.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { AutoFitText, shrinkRatio } from "./AutoFitText";
import { BreakdownSection } from "./BreakdownSection";
import { CollapsibleSection } from "./CollapsibleSection";
import { SizedChart } from "./charts/SizedChart";
import { RelativeTimeLabel } from "./RelativeTimeLabel";

// Getters on the prototype, globals and the clock outlive a render, so they are put back even
// after a failed test: a `clientWidth` left at 320 would give the next chart a width from the
// start.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

// A zero on either side gives 1: 0 / 200 would shrink the text to nothing, and 100 / 0 isn't
// finite.
test.each([
  { available: 100, needed: 200, ratio: 0.5 },
  { available: 100, needed: 100, ratio: 1 },
  { available: 0, needed: 200, ratio: 1 },
  { available: 100, needed: 0, ratio: 1 },
])("$needed px in $available px are scaled by $ratio", ({ available, needed, ratio }) => {
  expect(shrinkRatio(available, needed)).toBe(ratio);
});

test("a figure wider than its card is scaled before it is seen", () => {
  // Both getters answer for every element, whichever one is measured: 100 / 200 gives the scale of
  // 0.5.
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(100);
  vi.spyOn(HTMLElement.prototype, "offsetWidth", "get").mockReturnValue(200);
  render(<AutoFitText>1 284 530,12 €</AutoFitText>);
  expect(screen.getByText("1 284 530,12 €")).toHaveStyle({ transform: "scale(0.5)" });
});

test("a chart waits until its place can be seen", () => {
  // Keeps the observers' callbacks, so that the test decides when a size is reported.
  const measured: (() => void)[] = [];
  vi.stubGlobal(
    "ResizeObserver",
    class {
      constructor(measure: () => void) {
        measured.push(measure);
      }
      observe() {}
      disconnect() {}
    },
  );
  const draw = vi.fn((width: number) => <p>{width} px</p>);
  render(<SizedChart height={100} render={draw} />);
  // jsdom's width of 0 must not reach `render`.
  expect(draw).not.toHaveBeenCalled();

  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(320);
  act(() => {
    for (const measure of measured) measure();
  });
  expect(screen.getByText("320 px")).toBeInTheDocument();
});

test("an age is told anew every 5 s for a minute, then every 30 s", () => {
  vi.useFakeTimers({ now: new Date("2026-03-05T10:00:00Z") });
  const { container, rerender } = render(<RelativeTimeLabel date={new Date()} />);
  // Moves the clock within `act`, so that the text is read after React has drawn it.
  const pass = (ms: number) => {
    act(() => vi.advanceTimersByTime(ms));
    return container.textContent;
  };
  expect(container).toHaveTextContent("à l'instant");
  expect(pass(10_000)).toBe("il y a 10 s");
  // 10 s and 80 s make 90 s, or 1.5 min, which is told as 2.
  expect(pass(80_000)).toBe("il y a 2 min");
  // The change of pace must leave one timer running, not one for each pace.
  expect(vi.getTimerCount()).toBe(1);

  rerender(<RelativeTimeLabel date={new Date()} />);
  expect(container).toHaveTextContent("à l'instant");
  rerender(<RelativeTimeLabel date={null} />);
  expect(container).toHaveTextContent("—");
  expect(vi.getTimerCount()).toBe(0);
});

test("a section opens and closes by itself, unless the caller holds its state", async () => {
  const onExpandedChange = vi.fn();
  const section = (expanded?: boolean) => (
    <CollapsibleSection
      title="Comptes"
      collapsedSummary="4 comptes"
      expanded={expanded}
      onExpandedChange={onExpandedChange}
    >
      Contenu
    </CollapsibleSection>
  );
  const { unmount } = render(section());
  await userEvent.click(screen.getByRole("button", { name: "Comptes" }));
  expect(screen.queryByText("Contenu")).not.toBeInTheDocument();
  expect(screen.getByText("4 comptes")).toBeInTheDocument();
  await userEvent.click(screen.getByRole("button", { name: "Déplier la section" }));
  expect(screen.getByText("Contenu")).toBeInTheDocument();
  expect(onExpandedChange.mock.calls).toEqual([[false], [true]]);
  // Without this the next render would put a second "Comptes" button on the page, and `getByRole`
  // refuses two matches.
  unmount();

  render(section(false));
  await userEvent.click(screen.getByRole("button", { name: "Comptes" }));
  // The wish to open is reported, but `expanded` is still false, so the content stays away.
  expect(onExpandedChange).toHaveBeenLastCalledWith(true);
  expect(screen.queryByText("Contenu")).not.toBeInTheDocument();
});

test("what could not be graded stands back in a breakdown", () => {
  render(
    <BreakdownSection
      title="Risque"
      rationale="Dette 0.4 · β 1.20"
      breakdown={[
        { label: "Dette", detail: "0.4", note: 4 },
        { label: "Bêta", detail: "n.c.", note: null },
      ]}
    />,
  );
  // The decimal points of the given texts are shown as French commas; "n.c." keeps its points.
  expect(screen.getByText("Dette 0,4 · β 1,20")).toBeVisible();
  expect(screen.getByRole("row", { name: "Dette 0,4" })).toHaveClass("text-text");
  expect(screen.getByRole("row", { name: "Bêta n.c." })).toHaveClass("text-muted");
});
