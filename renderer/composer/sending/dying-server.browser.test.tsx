/*
 * Runs the composer against a real agent server that is killed and revived around each prompt.
 * Retries of the request and a new sync of the conversation have to bring every prompt in exactly
 * once. The steps build on one another: one composer, one session and one server serve all three
 * prompts, and `sofar` carries the earlier exchange into the last check.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { commands, userEvent } from "vitest/browser";
import { openComposer } from "../testing/open-composer";

let server: Awaited<ReturnType<typeof commands.startAgentServer>>;
beforeAll(async () => {
  server = await commands.startAgentServer(location.origin);
});
afterAll(() => commands.stopAgentServer());

/** The real server in place of the one that answers as told. */
function throughTo({ url, password }: typeof server): typeof fetch {
  return (input, init) => {
    const headers = new Headers(init?.headers);
    // The composer only knows the made-up address, so both the real address and the login are put
    // in here, on each request.
    headers.set("Authorization", `Basic ${btoa(`ferrolin:${password}`)}`);
    return fetch(String(input).replace("http://server.test", url), { ...init, headers });
  };
}

test("a prompt reaches a server that dies once, whenever it dies", async () => {
  // The streams tell on the console that they broke.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const host = document.body.appendChild(document.createElement("div"));
  const { state, close } = await openComposer({ host, platform: { fetch: throughTo(server) } });
  const { data } = state.sync;
  const conversation = () =>
    Object.values(data.message)
      .flat()
      .map(({ id, role }) => {
        const texts = (data.part[id] ?? []).map((part) => (part.type === "text" ? part.text : ""));
        return `${role}: ${texts.join("")}`;
      });
  // Compares the whole conversation, so a prompt that ran twice fails as surely as a lost one. All
  // sessions must be idle too, or a busy state left over from the dead server would go unnoticed.
  const shows = (...lines: string[]) =>
    vi.waitFor(() => {
      expect(conversation()).toEqual(lines);
      expect(Object.values(data.session_status).every(({ type }) => type === "idle")).toBe(true);
    });
  await vi.waitFor(() => expect(host.querySelector(".tolvo-prompt-input-control")).not.toBeNull());
  const field = host.querySelector<HTMLElement>("[role=textbox]");
  field?.focus();
  await commands.answerPrompts(["Bonjour Ana."]);
  // The server is down before Enter is pressed, so the first prompt depends on being sent again
  // after the revival.
  await commands.killAgentServer();
  await userEvent.keyboard("Bonjour{Enter}");
  await commands.reviveAgentServer();
  await vi.waitFor(() => expect(conversation()).not.toEqual([]));
  // As the page of a session does: it reads again what was told while nobody listened.
  await Promise.all(Object.keys(data.message).map((id) => state.sync.session.sync(id)));
  await shows("user: Bonjour", "assistant: Bonjour Ana.");

  await commands.answerPrompts(["C’est rangé."]);
  await commands.killAgentServer();
  await userEvent.keyboard("Range les pièces{Enter}");
  await commands.reviveAgentServer();
  const sofar = [
    "user: Bonjour",
    "assistant: Bonjour Ana.",
    "user: Range les pièces",
    "assistant: C’est rangé.",
  ];
  await shows(...sofar);

  // This answer would take a minute, so the server dies in the middle of it, after the prompt has
  // arrived.
  await commands.answerPrompts([[{ wait: 60_000 }]]);
  await userEvent.keyboard("Merci{Enter}");
  // Four earlier messages, the new prompt and the answer just begun make six; only then is the
  // kill sure to hit a running answer.
  await vi.waitFor(() => expect(conversation()).toHaveLength(6));
  await commands.killAgentServer();
  await commands.reviveAgentServer();
  // The broken answer stays empty, and the prompt is neither repeated nor put back into the field.
  await shows(...sofar, "user: Merci", "assistant: ");
  expect(field?.textContent).toBe("");
  close();
  host.remove();
});
