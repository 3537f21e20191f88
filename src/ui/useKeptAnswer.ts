import { useEffect, useState } from "react";
import { messageOf } from "../core/format/messageOf";

interface KeptAnswers<Answer> {
  fresh: (key: string) => Answer | undefined;
  ask: (key: string, load: () => Promise<Answer>) => Promise<Answer>;
}

interface KeptAnswersOptions<Answer> {
  keptMs: number;
  /** An answer that will soon know more is shown and not kept. */
  isFinal?: (answer: Answer) => boolean;
}

/** Screens that ask the same share one request, and its answer for a while. A failure is asked again. */
export function createKeptAnswers<Answer>({
  keptMs,
  isFinal = () => true,
}: KeptAnswersOptions<Answer>): KeptAnswers<Answer> {
  const kept = new Map<string, { answer: Answer; expiresAt: number }>();
  const underWay = new Map<string, Promise<Answer>>();

  async function load(key: string, request: () => Promise<Answer>): Promise<Answer> {
    try {
      const answer = await request();
      if (isFinal(answer)) kept.set(key, { answer, expiresAt: Date.now() + keptMs });
      return answer;
    } finally {
      underWay.delete(key);
    }
  }

  return {
    fresh: (key) => {
      const known = kept.get(key);
      return known && known.expiresAt > Date.now() ? known.answer : undefined;
    },
    ask: (key, request) => {
      const running = underWay.get(key) ?? load(key, request);
      underWay.set(key, running);
      return running;
    },
  };
}

interface AnswerState<Answer> {
  /** Of the last answer: it stays in sight while the next one comes. */
  data: Answer | null;
  loading: boolean;
  error: string | null;
}

/** The key names what `load` asks for. Without a key nothing is asked. */
export function useKeptAnswer<Answer>(
  answers: KeptAnswers<Answer>,
  key: string | null,
  load: () => Promise<Answer>,
): AnswerState<Answer> {
  const [state, setState] = useState<AnswerState<Answer>>(() => {
    const data = (key !== null && answers.fresh(key)) || null;
    return { data, loading: key !== null && !data, error: null };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells one request from another
  useEffect(() => {
    if (key === null) return;
    const fresh = answers.fresh(key);
    if (fresh !== undefined) {
      setState({ data: fresh, loading: false, error: null });
      return;
    }
    let isAsked = true;
    setState(({ data }) => ({ data, loading: true, error: null }));
    answers.ask(key, load).then(
      (data) => isAsked && setState({ data, loading: false, error: null }),
      (failure) =>
        isAsked && setState(({ data }) => ({ data, loading: false, error: messageOf(failure) })),
    );
    return () => {
      isAsked = false;
    };
  }, [answers, key]);
  return state;
}
