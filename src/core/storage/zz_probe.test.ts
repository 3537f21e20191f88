import { expect, test, vi, beforeEach } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { createDocumentStore } from "./documentStore";
import { storage } from "./storage";
import { parseAmount } from "../format/parseAmount";
import { redact } from "../../shell/errors/redact";
import { base64ToBytes, bytesToBase64 } from "../crypto/base64";
let local = installLocalStorage();
beforeEach(() => { local = installLocalStorage(); vi.spyOn(console,"error").mockImplementation(()=>{}); });
const mk = () => createDocumentStore({ key: "wealth_items", name: "n", empty: () => ({ notes: [] as string[] }),
  read: (s) => ({ data: { notes: Array.isArray(s) ? s : [] } }), write: ({ notes }) => notes, whenWriteFails: "raise",
  actions: ({ change }) => ({ add: (n: string) => change(({ notes }) => ({ notes: [...notes, n] })) }) });
test("event during a running load", async () => {
  vi.stubGlobal("window", new EventTarget());
  local.setItem("kvn:wealth_items", '["old"]');
  const store = mk();
  // a slow opening, as of a sealed document
  const real = storage.load;
  vi.spyOn(storage, "load").mockImplementationOnce(async (k) => { const v = await real(k); await new Promise(r=>setTimeout(r,20)); return v; });
  const loading = store.getState().init();
  await new Promise(r=>setTimeout(r,5));
  local.setItem("kvn:wealth_items", '["old","theirs"]');
  window.dispatchEvent(Object.assign(new Event("storage"), { key: "kvn:wealth_items" }));
  await loading;
  await store.getState().add("ours");
  vi.unstubAllGlobals();
  expect(JSON.parse(local.getItem("kvn:wealth_items")!)).toEqual(["old","theirs","ours"]);
});
test("two failing adds", async () => {
  const store = mk(); await store.getState().init(); local.isFull = true;
  await Promise.allSettled([store.getState().add("a"), store.getState().add("b")]);
  expect(store.getState().notes).toEqual([]);
});
test("first fails, second succeeds", async () => {
  const store = mk(); await store.getState().init();
  const real = storage.save; 
  vi.spyOn(storage, "save").mockImplementationOnce(async () => { await new Promise(r=>setTimeout(r,5)); throw new Error("x"); });
  const r = await Promise.allSettled([store.getState().add("a"), store.getState().add("b")]);
  console.log(r.map(x=>x.status), local.getItem("kvn:wealth_items"));
});
test("misc", () => {
  console.log(parseAmount("9".repeat(400)));
  console.log(redact(String.raw`at C:\Users\Marie Dupont\AppData\x.js ; C:\\Users\\Marie\\x.js`));
  const b = new Uint8Array(5_000_000).map((_, i) => i);
  let t = performance.now(); const s = bytesToBase64(b); console.log("to", performance.now()-t);
  t = performance.now(); base64ToBytes(s); console.log("from", performance.now()-t);
  t = performance.now(); const c = atob(s); const o = new Uint8Array(c.length); for (let i=0;i<c.length;i++) o[i]=c.charCodeAt(i); console.log("loop", performance.now()-t);
});
