import { createEffect, createSignal, onCleanup } from "solid-js";
import type { TextKey } from "../i18n/dictionary";
import type { Translate } from "../i18n/template";
import type { ComposerMode } from "./mode";

const EXAMPLE_MS = 6_500;
const EXAMPLES = [
  "prompt.example.1",
  "prompt.example.2",
  "prompt.example.3",
  "prompt.example.4",
  "prompt.example.5",
  "prompt.example.6",
  "prompt.example.7",
  "prompt.example.8",
  "prompt.example.9",
  "prompt.example.10",
] as const satisfies readonly TextKey[];

interface PlaceholderInput {
  readonly mode: ComposerMode;
  readonly commentCount: number;
  /** Something to ask, while nothing was asked yet. */
  readonly example?: string | undefined;
  readonly t: Translate;
}

export function promptPlaceholder({ mode, commentCount, example, t }: PlaceholderInput): string {
  if (mode === "shell") {
    // Only some languages have a place for it.
    const values = { example: example ? "git status" : "" };
    return t("prompt.placeholder.shell", values);
  }
  if (commentCount > 1) return t("prompt.placeholder.summarizeComments");
  if (commentCount === 1) return t("prompt.placeholder.summarizeComment");
  return example ? t("prompt.placeholder.normal", { example }) : t("prompt.placeholder.simple");
}

/** One of the examples; they take turns while the user has a new session before them. */
export function createExample(takesTurns: () => boolean) {
  const [index, setIndex] = createSignal(Math.floor(Math.random() * EXAMPLES.length));
  createEffect(() => {
    if (!takesTurns()) return;
    const timer = setInterval(() => setIndex((last) => (last + 1) % EXAMPLES.length), EXAMPLE_MS);
    onCleanup(() => clearInterval(timer));
  });
  return () => EXAMPLES[index()] ?? EXAMPLES[0];
}
