import { useEffect } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { Notice } from "./Notice";

interface PostedNotice {
  text: string;
  durationMs: number;
}

const NONE: PostedNotice = { text: "", durationMs: 0 };
const noticeStore = createStore<PostedNotice>()(() => NONE);

/** Shows a text in the line of the page until its time is over or another text takes its place. */
export function postNotice(text: string, durationMs: number): void {
  noticeStore.setState({ text, durationMs });
}

/** Stands under a page's header, and stays in view while the rest scrolls. */
export function NoticeLine() {
  const notice = useStore(noticeStore);
  useEffect(() => {
    if (!notice.text) return;
    const timer = setTimeout(() => noticeStore.setState(NONE), notice.durationMs);
    return () => clearTimeout(timer);
  }, [notice]);
  useEffect(() => () => noticeStore.setState(NONE), []);
  return (
    <div role="status" className="sticky top-4 z-10 empty:mb-0">
      {notice.text && (
        <Notice tone="success" withoutIcon className="shadow-xl">
          {notice.text}
        </Notice>
      )}
    </div>
  );
}
