import { type ComponentProps, type ComponentType, lazy as lazyOnce } from "react";

const failedParts = new Set<() => void>();

/**
 * A part of the application that is fetched when it's first drawn. React's own `lazy` keeps a
 * failure for good: after a moment without network the part could never be drawn again.
 */
// biome-ignore lint/suspicious/noExplicitAny: the parts have nothing in common
export function lazy<Part extends ComponentType<any>>(load: () => Promise<{ default: Part }>) {
  const create = () =>
    lazyOnce(() =>
      load().catch((failure: unknown) => {
        failedParts.add(() => {
          Fetched = create();
        });
        throw failure;
      }),
    );
  let Fetched: ReturnType<typeof lazyOnce<Part>> = create();
  return (props: ComponentProps<Part>) => <Fetched {...props} />;
}

/** What couldn't be fetched is asked for once more when it's next drawn. */
export function fetchFailedPartsAgain(): void {
  for (const startAfresh of failedParts) startAfresh();
  failedParts.clear();
}
