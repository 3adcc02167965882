/*
 * Opens a window on the server and session named in the page's query, loads the whole
 * conversation, then lets two effects follow the store as it changes.
 */
import { createEffect, createRoot } from "solid-js";
import { openWindow } from "./open-window";

const query = new URLSearchParams(location.search);
const url = query.get("server") ?? "";
const sessionID = query.get("session") ?? "";

const { sync } = await openWindow({ url }, "/books");
// Set before anything else is loaded, so that a long session list isn't trimmed.
sync.set("limit", 10_000);
await sync.session.sync(sessionID);
// One page after the other, since each decides whether there are more.
while (sync.session.history.more(sessionID)) await sync.session.history.loadMore(sessionID, 1_000);

// Two readers as screens have them: the list's length, and the end of the text that streams in.
const list = document.body.appendChild(document.createElement("p"));
const text = document.body.appendChild(document.createElement("p"));
// Never disposed: the readers live as long as the page.
createRoot(() => {
  createEffect(() => {
    list.textContent = `${sync.data.session.length}/${sync.data.message[sessionID]?.length}`;
  });
  createEffect(() => {
    const last = sync.data.message[sessionID]?.at(-1);
    const [part] = (last && sync.data.part[last.id]) ?? [];
    if (part?.type === "text") text.textContent = part.text.slice(-80);
  });
});
