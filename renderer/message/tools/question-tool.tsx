/*
 * Draws the cards for questions and for skills. The question card takes the questions from the
 * call's input and the answers from its metadata, and pairs them by position. The skill card is a
 * single line without details.
 */
import { For } from "solid-js";
import { isRecord, listOf } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { BasicTool, ToolTitle } from "./basic-tool";
import type { ToolRendererProps } from "./props";
import { textIn } from "./tool-info";

/** What the agent asked, with what the user answered, if he could. */
export function QuestionTool(props: ToolRendererProps) {
  const i18n = useI18n();
  const questions = () => listOf(props.input.questions).filter(isRecord);
  // Each answer is a list itself, because a question can have several choices; they are joined
  // with commas, and an empty list reads as no answer.
  const answers = () => listOf(props.metadata.answers).map(listOf);
  const isAnswered = () => answers().length > 0;

  // Once there are answers, the translation places the count itself. Before that the line is put
  // together here: 1 takes the singular word, 2 the plural, and 0 gives no subtitle.
  const subtitle = () => {
    const count = questions().length;
    if (count === 0) return undefined;
    if (isAnswered()) return i18n.t("ui.question.subtitle.answered", { count });
    const word = count > 1 ? "ui.common.question.other" : "ui.common.question.one";
    return `${count} ${i18n.t(word)}`;
  };

  return (
    <BasicTool
      {...props}
      defaultOpen
      trigger={
        <ToolTitle
          title={i18n.t("ui.tool.questions")}
          subtitle={subtitle()}
          status={props.status}
        />
      }
    >
      <dl data-component="question-answers">
        <For each={questions()}>
          {(question, index) => (
            <>
              <dt>{textIn(question, "question")}</dt>
              <dd>{answers()[index()]?.join(", ") || i18n.t("ui.question.answer.none")}</dd>
            </>
          )}
        </For>
      </dl>
    </BasicTool>
  );
}

/**
 * Names the skill in the title and falls back to the general word while the name is missing.
 */
export function SkillTool(props: ToolRendererProps) {
  const i18n = useI18n();
  return (
    <BasicTool
      status={props.status}
      hideDetails
      trigger={
        <div data-component="skill-tool">
          <ToolTitle
            title={textIn(props.input, "name") ?? i18n.t("ui.tool.skill")}
            status={props.status}
          />
        </div>
      }
    />
  );
}
