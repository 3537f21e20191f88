import { usePassingMessage } from "./usePassingMessage";

/** Writes a text to the clipboard and says so for two seconds. */
export function useCopied(): { isCopied: boolean; copy: (text: string) => Promise<void> } {
  const [copied, showCopied] = usePassingMessage(2000);
  const copy = async (text: string) => {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      return; // refused, or no clipboard here: the text stays selectable
    }
    showCopied(text);
  };
  return { isCopied: copied !== "", copy };
}
