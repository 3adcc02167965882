/*
 * Makes events of the calls that `isLasting` accepts. A question call gives one event for each
 * question it asked; any other gives one for the file whose path its input or answer tells, and
 * none without a path. All of them take the same empty lists and neutral tone, and the day of
 * their call.
 */
import { isLasting } from "../../../platform/agent-server/client/lasting-tools";
import { listOf, recordOf, textOf } from "../../foundation/values";
import { getFilename } from "../../sync/requests/path-names";
import type { ActivityEvent } from "../records";
import { answerOf, dayOfWork } from "./items";
import type { ReadCall } from "./read-call";
import type { Text } from "./text";

/**
 * Spread into each event before its own fields; `Told` leaves these keys out, so the two makers
 * below needn't give them.
 */
const nothingChanged = {
  reasons: [],
  facts: [],
  effects: [],
  changes: [],
  tone: "neutral",
} as const;

type Told = Omit<ActivityEvent, "day" | keyof typeof nothingChanged>;

/** What the agent did beside changing the books: files that it wrote, and what it asked. */
export function otherWork(calls: readonly ReadCall[]): ActivityEvent[] {
  const lasting = calls.filter(({ tool }) => isLasting(tool));
  const events = lasting.flatMap((call) => {
    const told = call.tool === "question" ? askedQuestions(call) : writtenFile(call);
    return told.map((event) => ({ ...nothingChanged, day: dayOfWork(call), ...event }));
  });
  // A repeated key keeps the place of its first event but the content of the last, so a file
  // written twice is told once, as it was last written.
  return [...new Map(events.map((event) => [event.key, event])).values()];
}

function writtenFile(call: ReadCall): Told[] {
  const path = pathOf(call);
  if (!path) return [];
  const { label } = call.presentation ?? {};
  const isView = call.tool.endsWith("view_write");
  const title = (isView && label) || getFilename(path).replace(/\.mdx$/, "");
  // These two tell the title of what they wrote.
  const isReport = call.tool.endsWith("report_generate");
  const done = isView ? "Vue enregistrée" : isReport ? "Rapport généré" : label;
  const typology = call.tool.endsWith("fec_action") ? "exports" : "reports";
  return [
    {
      key: `file:${path}`,
      target: `file://${path}`,
      typology,
      title,
      done: done ?? "Fichier enregistré",
    },
  ];
}

function pathOf(call: ReadCall): Text {
  const answer = answerOf(call);
  const { filePath, params } = call.input;
  // `??` passes over null and undefined alone: an empty `filePath` ends the search and gives no
  // path.
  const path = filePath ?? answer.relative_path ?? recordOf(params).output_path ?? answer.path;
  return path ? String(path) : undefined;
}

/** Each question stands above its answer. */
function askedQuestions({ input, output }: ReadCall): Told[] {
  return listOf(input.questions).map((asked) => {
    const title = textOf(recordOf(asked).question);
    // The answer runs from the line below the question to the next blank line:
    // "Q1\nOui\n\nQ2\nNon" gives "Oui" for "Q1". A question that the output doesn't hold gets an
    // empty detail.
    const [, rest = ""] = output.split(`${title}\n`);
    const [answer] = rest.split("\n\n");
    const told = {
      key: `question:${title}`,
      typology: "questions",
      done: "Question posée",
    } as const;
    return { ...told, title, detail: answer };
  });
}
