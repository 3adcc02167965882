/*
 * Asks a provider's questions one at a time and hands over all answers after the last. Text
 * questions use the answer form and choices use a list; both report to the same function, which
 * looks for the next question that applies.
 */
import { createSignal, Show } from "solid-js";
import type { AuthPrompt } from "../../../../platform/agent-server/client";
import { useLanguage } from "../../../foundation/language/context";
import { ReadyList } from "../../blocks/ready-list";
import { AnswerForm } from "./answer-form";
import { type Answers, nextPrompt } from "./sign-in";

/** What a provider wants to know before its sign-in begins. */
export function PromptsView(props: {
  prompts: readonly AuthPrompt[];
  onAnswered: (answers: Answers) => void;
}) {
  const { t } = useLanguage();
  let answers: Answers = {};
  const [position, setPosition] = createSignal(nextPrompt(props.prompts, 0, {}));
  const prompt = () => props.prompts[position()];

  async function answer(key: string, value: string) {
    answers = { ...answers, [key]: value };
    // The new answer is merged in before the search, as the next question may hang on it. The
    // search starts behind the current one, so no question comes twice; -1 means that none is
    // left.
    const next = nextPrompt(props.prompts, position() + 1, answers);
    if (next < 0) props.onAnswered(answers);
    else setPosition(next);
  }

  // Keyed, so each question builds its view anew: a second text field starts empty and takes the
  // focus on mount.
  return (
    <Show when={prompt()} keyed>
      {(asked) => (
        <Show
          when={asked.type === "select"}
          fallback={
            <AnswerForm
              name={asked.key}
              label={asked.message}
              placeholder={asked.placeholder}
              required={t("provider.custom.error.required")}
              refused={t("common.requestFailed")}
              send={(text) => answer(asked.key, text)}
            />
          }
        >
          <p>{asked.message}</p>
          <ReadyList
            items={asked.options ?? []}
            key={({ value }) => value}
            onSelect={({ value }) => void answer(asked.key, value)}
          >
            {({ label, hint }) => (
              <>
                {label} <small>{hint}</small>
              </>
            )}
          </ReadyList>
        </Show>
      )}
    </Show>
  );
}
