import { createSignal } from "solid-js";
import { plainReason } from "../../data/plain-reason";
import { untilRead } from "../../foundation/pause";
import { type Refused, refusedBy, type SaveResult } from "./entity-editor";
import type { FieldProblem } from "./form-values";

type Taken = Extract<SaveResult, { readonly ok: true }>;

/** The way of a form to the books: one try at a time, and none after the one that they took. */
export function createSubmission(
  form: {
    /** What keeps it from being sent. */
    readonly problem: () => FieldProblem | undefined;
    readonly send: () => Promise<SaveResult>;
  },
  onTaken: (result: Taken) => void,
) {
  const [state, setState] = createSignal<"open" | "sending" | "refused" | "taken">("open");
  const [refused, setRefused] = createSignal<Refused>();

  async function submit() {
    if (state() !== "open") return;
    const problem = form.problem();
    // It is said beside the button: the field is only marked.
    setRefused(problem && refusedBy(problem.text, [{ loc: problem.place, msg: "" }]));
    if (problem) return;
    setState("sending");
    const result = await form
      .send()
      .catch((failure): SaveResult => ({ ok: false, error: plainReason(failure) }));
    setState(result.ok ? "taken" : "refused");
    if (result.ok) return onTaken(result);
    setRefused(refusedBy(result.error, result.validationErrors));
    // The next press insists on what was held back.
    if (result.code === "outdated") await untilRead();
    setState("open");
  }
  return {
    submit: () => void submit(),
    isSending: () => state() === "sending",
    isOpen: () => state() === "open",
    refused,
    forgetRefusal: () => setRefused(undefined),
  };
}
