/*
 * Reads texts from the register through a single queue. Each call waits for the one before and a
 * short gap, then checks whether an earlier failure still imposes a pause. All addresses share
 * both queue and pause, so one refusal silences the whole reader for a while.
 */
import { answerText } from "../answerText";
import { HttpError } from "../router";

const TIMEOUT_MS = 20_000;
/** The register allows ten a second and shuts out whoever asks more. */
const GAP_MS = 250;
const PAUSE_MS = 60_000;
const SHUT_OUT_MS = 10 * 60_000;

const UNREACHABLE =
  "Le registre américain des déclarations est injoignable pour le moment. Réessayez plus tard.";
const SHUT_OUT =
  "Le registre américain des déclarations refuse de répondre pour le moment. Réessayez dans dix minutes.";

export type ReadRegister = (address: string) => Promise<string>;

/** One request after the other, signed as the register asks: with the address of who reads it. */
export function createRegisterReader(contact: string, gapMs = GAP_MS): ReadRegister {
  let lastTurn: Promise<unknown> = Promise.resolve();
  let pause = { until: 0, message: "" };

  function fail(status: number, message: string, pauseMs: number): never {
    pause = { until: Date.now() + pauseMs, message };
    throw new HttpError(status, message);
  }

  async function read(address: string): Promise<string> {
    // Checked when the turn comes, so requests already waiting fail without reaching the register.
    if (Date.now() < pause.until) throw new HttpError(503, pause.message);
    const headers = { "user-agent": `Kestrovane ${contact}` };
    // The signal stays in force while the body is read, so a text that stalls ends here too.
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    let answer: { status: number; text: string };
    try {
      const response = await fetch(address, { headers, signal });
      answer = { status: response.status, text: await answerText(response) };
    } catch {
      fail(502, UNREACHABLE, PAUSE_MS);
    }
    const { status, text } = answer;
    if (status === 403 || status === 429) {
      console.warn(
        `[relay] ${new URL(address).host} turns us away (${status}). It wants to know who asks: ` +
          `that is "${contact}" until KVN_CONTACT names your own e-mail address.`,
      );
      fail(503, SHUT_OUT, SHUT_OUT_MS);
    }
    // Sets no pause: a 404 concerns one address, and the next is still asked.
    if (status !== 200) {
      throw new HttpError(502, `Le registre américain des déclarations répond ${status}.`);
    }
    return text;
  }

  return (address) => {
    const turn = lastTurn.then(() => read(address));
    const gap = () => new Promise((resolve) => setTimeout(resolve, gapMs));
    // The gap follows a failed turn too; with one handler, the first rejection would pass to all
    // later turns.
    lastTurn = turn.then(gap, gap);
    return turn;
  };
}
