/*
 * Counts through the indexes of a set of pictures on a timer, at one of three speeds, and hands
 * out the position with its controls.
 */
import { useEffect, useState } from "react";

export const QR_ROTATION_SPEEDS = [
  { id: "fast", intervalMs: 1500 },
  { id: "normal", intervalMs: 2500 },
  { id: "slow", intervalMs: 4000 },
] as const;

type RotationSpeed = (typeof QR_ROTATION_SPEEDS)[number]["id"];

export type Rotation = ReturnType<typeof useRotation>;

/** Shows so many pictures in turn, until the user pauses. */
export function useRotation(count: number) {
  const [current, show] = useState(0);
  const [isPaused, setPaused] = useState(false);
  const [speed, setSpeed] = useState<RotationSpeed>("normal");
  const intervalMs = QR_ROTATION_SPEEDS.find(({ id }) => id === speed)?.intervalMs;

  // A single picture needs no timer. Changing the speed or pausing clears the old timer first, so
  // two never run together, and the position stays.
  useEffect(() => {
    if (count < 2 || isPaused) return;
    const timer = setInterval(() => show((index) => (index + 1) % count), intervalMs);
    return () => clearInterval(timer);
  }, [count, isPaused, intervalMs]);

  return { current, show, isPaused, setPaused, speed, setSpeed };
}
