import { changeTogether } from "../../storage/changeTogether";
import { createDocumentLife } from "../../storage/documentLife";
import { storage } from "../../storage/storage";
import type { QuotesCache, StoreAccess } from "../state";
import { hasAnswer, quotesAtStart } from "./quotesCache";

/** The last known quotes, with which the next start values the portfolio at once. */
export function createQuotesDocument({ get, set }: StoreAccess, readAgain: () => Promise<void>) {
  let isRead = false;
  const quotes = createDocumentLife<QuotesCache>({
    key: "history",
    name: "portfolioStore",
    preserved: "les derniers cours connus",
    readAgain,
    read: (stored) => ({ data: quotesAtStart(stored) }),
    write: (cache) => (hasAnswer(cache) ? storedQuotes(cache) : null),
    memory: {
      current: get,
      take: (change) => {
        isRead = true;
        set(change);
      },
      wasRead: () => isRead,
    },
  });

  return {
    init: quotes.init,
    isLoaded: quotes.isLoaded,
    save: async (): Promise<void> => {
      // An unread cache may hold the last known price of a security that is no longer quoted.
      if (!quotes.isLoaded()) return;
      // The vault may have locked during the request, which isn't a failure of the request.
      await storage.whenWritable();
      await quotes.change(() => ({}));
    },
    clear: () => changeTogether([quotes.replacing(null)]),
  };
}

function storedQuotes({ quotes, fxRates, lastUpdate }: QuotesCache): QuotesCache {
  return { quotes, fxRates, lastUpdate };
}
