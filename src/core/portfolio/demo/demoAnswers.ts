/** The user needs no further question before an AI run in this demonstration. */
let isRunSettled = false;

export const isDemoRunSettled = () => isRunSettled;

export const settleDemoRuns = (isSettled: boolean) => {
  isRunSettled = isSettled;
};

/** The question comes again in the next demonstration. */
export function resetBeforeDemoSwitch(): void {
  isRunSettled = false;
}
