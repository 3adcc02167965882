/*
 * Measures what share of a processor core a page spends while text streams into the last of 5,000
 * messages, with 10,000 sessions listed. The lists are built once when the module loads; a local
 * HTTP server answers from them and keeps event streams open. liveSync opens the page against that
 * server, waits until both lists have arrived, then starts the stream on a timer and compares two
 * readings of the page's working time. The timer must start after loading, since each batch moves
 * the shared text offset on, whether or not a page listens.
 */
import { createServer } from "node:http";
import { servePages, withBrowser, workOf } from "./browser.mjs";
import { isWithin } from "./within.mjs";

const SESSIONS = 10_000;
const MESSAGES = 5_000;
const DELTAS_A_SECOND = 1_000;
/** Milliseconds for which the real server gathers streamed text. */
const GATHERED_FOR = 15;
const MEASURED_SECONDS = 10;

const directory = "/books";
const sessionID = "ses_open";
const time = { created: Date.now(), updated: Date.now() };
/**
 * Pads the number to eight digits, as in msg_00000042, so ids sort as text in the same order as by
 * number.
 */
const id = (/** @type {string} */ prefix, /** @type {number} */ index) =>
  `${prefix}_${String(index).padStart(8, "0")}`;

const session = (/** @type {string} */ id) => ({ id, projectID: "p", directory, title: id, time });
const message = (/** @type {number} */ index) => {
  const messageID = id("msg", index);
  const info = { id: messageID, sessionID, role: "assistant", time: { created: index } };
  const part = { id: id("prt", index), messageID, sessionID, type: "text", text: `Ligne ${index}` };
  return { info, parts: [part] };
};

/**
 * The open session comes last and brings the count to exactly SESSIONS; session.get relies on that
 * place when it takes the last one.
 */
const sessions = [
  ...Array.from({ length: SESSIONS - 1 }, (_, index) => session(id("ses", index))),
  session(sessionID),
];
const messages = Array.from({ length: MESSAGES }, (_, index) => message(index));

/** @type {Record<string, (args: { limit: number, before?: string }) => unknown>} */
const answers = {
  "session.list": () => sessions,
  "session.get": () => sessions.at(-1),
  "session.messages": ({ limit, before = MESSAGES }) =>
    messages.slice(Math.max(0, Number(before) - limit), Number(before)),
  "path.get": () => ({ state: "", config: "", worktree: directory, directory, home: "" }),
  "project.current": () => ({ id: "p", worktree: directory, sandboxes: [] }),
  "provider.list": () => ({ all: [], connected: [], default: {} }),
  "vcs.get": () => null,
};
/**
 * Calls answered with an empty list. A name found neither here nor among the answers gets an empty
 * object.
 */
const lists = ["project.list", "app.agents", "command.list", "permission.list", "question.list"];

/** A server that only answers what the page asks, and streams text at a steady pace. */
function openLoadServer() {
  /** @type {Set<import("node:http").ServerResponse>} */
  const streams = new Set();
  const server = createServer((request, response) => {
    // The page is served from another port, so the browser treats these calls as cross-origin: it
    // asks with OPTIONS first and hides x-next-cursor from scripts unless it is exposed.
    response.setHeader("Access-Control-Allow-Origin", "*");
    response.setHeader(
      "Access-Control-Allow-Headers",
      "*, authorization, content-type, x-ferrolin-directory",
    );
    response.setHeader("Access-Control-Expose-Headers", "x-next-cursor");
    if (request.method === "OPTIONS") return void response.end();
    // This response is never ended here: it stays in streams, and send writes to it until the
    // connections are closed.
    if (request.url === "/global/event") {
      response.writeHead(200, { "Content-Type": "text/event-stream" });
      response.write('data: {"payload":{"type":"server.connected","properties":{}}}\n\n');
      streams.add(response);
      return undefined;
    }
    let body = "";
    request.on("data", (chunk) => {
      body += chunk;
    });
    request.on("end", () => {
      const name = request.url?.replace("/api/", "") ?? "";
      const args = body ? JSON.parse(body) : {};
      if (name === "session.messages") {
        // The cursor is the index where the page just sent begins. With a limit of 100 the first
        // answer holds messages 4900 to 4999 and the cursor 4900; once it would reach 0, no header
        // is sent.
        const next = Number(args.before ?? MESSAGES) - args.limit;
        if (next > 0) response.setHeader("x-next-cursor", String(next));
      }
      const answer = answers[name]?.(args) ?? (lists.includes(name) ? [] : {});
      // The ?? above turns the null of vcs.get into an empty object, so null is put back by name.
      response.end(JSON.stringify(name === "vcs.get" ? null : answer));
    });
    return undefined;
  });
  // Each delta says where in the text it belongs. The last message reads "Ligne 4999", so the
  // first delta has offset 10 and the next 14: the step of 4 is the length of " mot" and must
  // change with it.
  let offset = messages.at(-1)?.parts[0]?.text.length ?? 0;
  const send = () => {
    let text = "";
    // 1,000 deltas a second gathered for 15 ms make 15 events, sent below in a single write.
    for (let count = 0; count < (DELTAS_A_SECOND * GATHERED_FOR) / 1_000; count += 1) {
      const properties = {
        sessionID,
        messageID: id("msg", MESSAGES - 1),
        partID: id("prt", MESSAGES - 1),
        field: "text",
        delta: " mot",
        offset,
      };
      offset += 4;
      text += `data: ${JSON.stringify({ directory, payload: { type: "message.part.delta", properties } })}\n\n`;
    }
    for (const stream of streams) stream.write(text);
  };
  return { server, send };
}

/** Page time that a busy conversation costs in a window with long lists. */
export async function liveSync() {
  const limit = 0.25;
  const { server, send } = openLoadServer();
  await new Promise((done) => server.listen(0, "127.0.0.1", () => done(undefined)));
  const address = /** @type {import("node:net").AddressInfo} */ (server.address());
  /** @type {ReturnType<typeof setInterval> | undefined} */
  let load;
  try {
    return await withBrowser(await servePages(), async (browser, origin) => {
      const page = await browser.newPage();
      const query = new URLSearchParams({
        server: `http://127.0.0.1:${address.port}`,
        session: sessionID,
      });
      await page.goto(`${origin}sync/testing/load.html?${query}`);
      // The page shows 10000/5000 once it holds both lists; loading is thus kept out of the
      // measurement.
      await page.getByText(`${SESSIONS}/${MESSAGES}`).waitFor({ timeout: 60_000 });

      const work = await workOf(page);
      load = setInterval(send, GATHERED_FOR);
      // The first second of streaming runs before the first reading and doesn't count.
      await new Promise((done) => setTimeout(done, 1_000));
      const before = await work();
      await new Promise((done) => setTimeout(done, MEASURED_SECONDS * 1_000));
      // Seconds of work by seconds of time: 2.5 seconds worked in 10 give 0.25, which is the
      // limit.
      const share = ((await work()) - before) / MEASURED_SECONDS;
      return isWithin("page time", share, limit, { digits: 3, unit: " of a core" });
    });
  } finally {
    // The event streams never end by themselves, and server.close waits for open connections, so
    // these are cut first. If the page failed before the timer started, clearing undefined does
    // nothing.
    clearInterval(load);
    server.closeAllConnections();
    server.close();
  }
}
