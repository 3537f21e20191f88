interface TourState {
  isLoaded: boolean;
  wizardSeen: boolean | undefined;
  wizardSkipped: boolean | undefined;
}

export function shouldShowTourBanner({ isLoaded, wizardSeen, wizardSkipped }: TourState): boolean {
  return isLoaded && !wizardSeen && !wizardSkipped;
}

/** The tour opens by itself for somebody who has nothing here yet. */
export function shouldAutoOpenTour(
  state: TourState & { storedPositions: number; hasOtherData: boolean; isDemoMode: boolean },
): boolean {
  const isNew = state.storedPositions === 0 && !state.hasOtherData && !state.isDemoMode;
  return isNew && shouldShowTourBanner(state);
}
