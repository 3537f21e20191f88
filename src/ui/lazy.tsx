import {
  type ComponentProps,
  type ComponentType,
  lazy as lazyOnce,
  type ReactNode,
  useEffect,
  useState,
} from "react";

// biome-ignore lint/suspicious/noExplicitAny: the parts have nothing in common
type AnyPart = ComponentType<any>;
type Load<Part extends AnyPart> = () => Promise<{ default: Part }>;

/**
 * A part of the application that is fetched when it's first drawn, and shows as soon as it's there.
 * What couldn't be fetched is asked for again when it's next drawn. `Suspense` has no say here: it
 * keeps whatever it shows meanwhile for 300 ms, even when that is nothing.
 */
export function lazy<Part extends AnyPart>(load: Load<Part>, meanwhile: ReactNode = null) {
  const source: Source = { load };
  return (props: ComponentProps<Part>) => (
    <LazyPart source={source} props={props} meanwhile={meanwhile} />
  );
}

interface Source {
  load: Load<AnyPart>;
  fetched?: AnyPart;
}

interface LazyPartProps {
  source: Source;
  props: object;
  meanwhile: ReactNode;
}

function LazyPart({ source, props, meanwhile }: LazyPartProps) {
  const [Part, setPart] = useState(() => source.fetched);
  useEffect(() => {
    if (Part) return;
    let isDrawn = true;
    const draw = (find: () => AnyPart) => {
      if (isDrawn) setPart(find);
    };
    source.load().then(
      ({ default: part }) => {
        source.fetched = part;
        draw(() => part);
      },
      (failure: unknown) =>
        draw(() => {
          throw failure; // while drawing, so that it reaches the error boundary
        }),
    );
    return () => {
      isDrawn = false;
    };
  }, [source, Part]);
  return Part ? <Part {...props} /> : meanwhile;
}

const failedPages = new Set<() => void>();

/**
 * A page, or a large part of one, that is fetched when it's first opened. Within `Suspense` the page
 * before it stays until then, and what is on screen answers while the new one is drawn bit by bit.
 * React's own `lazy` keeps a failure for good: after a moment without network the page could never be
 * drawn again.
 */
export function lazyPage<Page extends AnyPart>(load: Load<Page>) {
  const create = () =>
    lazyOnce(() =>
      load().catch((failure: unknown) => {
        failedPages.add(() => {
          Fetched = create();
        });
        throw failure;
      }),
    );
  let Fetched: ReturnType<typeof lazyOnce<Page>> = create();
  return (props: ComponentProps<Page>) => <Fetched {...props} />;
}

/** Pages that couldn't be fetched are asked for once more when they are next drawn. */
export function fetchFailedPagesAgain(): void {
  for (const startAfresh of failedPages) startAfresh();
  failedPages.clear();
}
