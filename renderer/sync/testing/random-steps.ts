/*
 * Sends windows through a random run of prompts, archiving, reverts, deletions, page changes and
 * server restarts. Every choice draws from one seeded generator, and each step is awaited before
 * the next is drawn. The choices also depend on what the server lists at that moment, so a seed
 * fixes the numbers but not every outcome.
 */
import { commands } from "vitest/browser";
import type { TestWindow } from "./open-window";

/** Numbers from 0 to 1, the same ones for the same seed. */
function randomFrom(seed: number) {
  // The seed must be a whole number above 0 and below the modulus, as 0 would stay 0 forever. Seed
  // 1 gives 48,271 and so about 0.00002. Products stay far below 2 to the power of 53, so they are
  // exact.
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

const answers = [
  [{ reasoning: "Je lis." }, { text: "Bonjour " }, { wait: 30 }, { text: "Ana." }],
  [{ tool: "todowrite", input: { todos: [{ content: "Lire la pièce" }] } }],
  [{ tool: "question", input: { questions: [{ question: "Laquelle ?" }] } }],
  [{ tool: "bash", input: { command: "true", description: "Rien" } }],
  [{ text: "Un inst" }, { wait: 60_000 }],
  [{ text: "Non" }, { fail: { status: 503, retryAfter: 10 } }],
];

/** Uses some windows as hurried users would, on a server that dies now and then. */
export async function workAtRandom(windows: readonly TestWindow[], seed: number, steps: number) {
  const random = randomFrom(seed);
  const pick = <Item>(items: readonly Item[]): Item => {
    const item = items[Math.floor(random() * items.length)];
    // An empty list ends up here, for instance when no session is left, and the step is then
    // skipped.
    if (item === undefined) throw new Error("Nothing to choose from");
    return item;
  };
  const choose = async () => {
    // Asks the server and not the window's store, so a window can also pick a session that another
    // one made.
    const { client } = pick(windows);
    const { data } = await client.session.list({ roots: true });
    return { client, sessionID: pick(data).id };
  };
  const ask = async () => {
    const { client, sessionID } = await choose();
    await client.session.promptAsync({
      sessionID,
      agent: "comptable",
      model: { providerID: "test", modelID: "scripted" },
      parts: [{ type: "text", text: "Et alors ?" }],
    });
  };
  const archive = async () => {
    const { client, sessionID } = await choose();
    await client.session.update({ sessionID, time: { archived: Date.now() } });
  };
  // Prompts stand in three of the twelve places, so about one step in four asks something.
  const actions = [
    ask,
    ask,
    ask,
    archive,
    () => pick(windows).client.session.create(),
    async () => {
      const { client, sessionID } = await choose();
      const { data } = await client.session.messages({ sessionID, limit: 80 });
      await client.session.revert({ sessionID, messageID: pick(data).info.id });
    },
    async () => {
      const { client, sessionID } = await choose();
      await client.session.abort({ sessionID });
    },
    async () => {
      const { client, sessionID } = await choose();
      await client.session.delete({ sessionID });
    },
    async () => {
      const { client } = pick(windows);
      const { data } = await client.session.list({ archived: true });
      await client.session.update({ sessionID: pick(data).id, time: { archived: 0 } });
    },
    () => dispatchEvent(new PageTransitionEvent("pagehide")),
    () => dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true })),
    () => commands.killAgentServer().then(() => commands.reviveAgentServer()),
  ];
  // Four answers for each step, so 40 for 10 steps, all drawn before the first action.
  await commands.answerPrompts(Array.from({ length: steps * 4 }, () => pick(answers)));
  for (let step = 0; step < steps; step++) {
    // Much of it is refused: the session works, or there is none.
    await Promise.resolve(pick(actions)()).catch(() => {});
  }
  // The last step may have hidden the page, so the run ends with it shown again.
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
}
