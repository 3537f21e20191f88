import { homedir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { aiRoutes } from "./ai/routes";
import { liveRoutes } from "./live/routes";
import { sampleAiRoutes } from "./sample/ai";
import { sampleRoutes } from "./sample/routes";
import { withSecret } from "./secret";
import { createRelay } from "./server";
import { storageRoutes } from "./storage";
import { transferRoutes } from "./transfer/routes";

const { values } = parseArgs({
  options: {
    port: { type: "string", default: "4517" },
    pages: { type: "string", default: "dist" },
    data: { type: "string" },
    sample: { type: "boolean", default: false },
  },
});

const port = Number(values.port);
const mode = values.sample ? "sample" : "live";
// The samples' documents never lie beside the user's own.
const documents =
  values.data ?? join(homedir(), ".kestrovane", mode === "sample" ? "sample" : "data");

// Only the desktop shell keeps documents here, and only its own page may read them: everybody
// else on this computer reaches the port too. Not an argument, which everybody could read.
const secret = process.env.KVN_DESKTOP_SECRET;
delete process.env.KVN_DESKTOP_SECRET;

const contact = process.env.KVN_CONTACT;
const archiveFolder = join(homedir(), ".kestrovane", "filings");

const server = createRelay({
  pages: values.pages,
  routes: {
    "GET /health": () => ({ name: "kestrovane", mode }),
    // Two windows of one computer can try a transfer with the samples, also without a network.
    ...transferRoutes(values.sample ? { withoutNetwork: "127.0.0.1" } : {}),
    ...(secret ? withSecret(secret, storageRoutes(documents)) : {}),
    ...(values.sample
      ? { ...sampleRoutes(), ...sampleAiRoutes() }
      : { ...liveRoutes({ contact, archiveFolder }), ...aiRoutes() }),
  },
});

server.on("error", (error: NodeJS.ErrnoException) => {
  if (error.code !== "EADDRINUSE") throw error;
  console.error(
    `Port ${port} is taken by another program. Close it, or choose another port with KVN_PORT; ` +
      "the browser keeps the data of each port apart, so keep to the one that you chose.",
  );
  process.exit(1);
});

server.listen(port, "127.0.0.1", () => {
  console.log(`Kestrovane: http://localhost:${port}`);
  if (values.sample) console.log("Sample mode: every price, analysis and article is made up.");
});
