/*
 * Draws the short text about a model: a title with its maker and tags, the inputs it takes,
 * whether it reasons, and how large its context is. The maker is found from the id and name by
 * pattern, since the provider may only pass on a model of someone else; without a match the
 * provider's name is used.
 */
import { Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import type { TextKey } from "../../i18n/dictionary";
import type { ListedModel } from "../../state/models/context";
import { isFree } from "../../state/models/providers";

/** Whose model it is, whoever passes it on; the first that fits counts. */
const makers: readonly (readonly [RegExp, TextKey])[] = [
  [/claude|anthropic/, "model.provider.anthropic"],
  [/gpt|codex|openai|o[1-4]/, "model.provider.openai"],
  [/gemini|palm|bard|google/, "model.provider.google"],
  [/grok|xai/, "model.provider.xai"],
  [/llama|meta/, "model.provider.meta"],
];

function makerOf({ id, name }: Pick<ListedModel, "id" | "name">): TextKey | undefined {
  // The patterns are in lower case, so the text must be too. A name with both "Claude" and "Meta"
  // in it counts as Anthropic's, whose pattern comes first.
  const text = `${id} ${name}`.toLowerCase();
  return makers.find(([pattern]) => pattern.test(text))?.[1];
}

/**
 * Also fixes the order in which the inputs are named.
 */
const INPUTS = ["text", "image", "audio", "video", "pdf"] as const;

/** What a model can do, in a few lines. */
export function ModelTooltip(props: { model: ListedModel }) {
  const { t, intl } = useLanguage();
  const title = () => {
    const { provider, name, latest, cost } = props.model;
    const maker = makerOf(props.model);
    // A tag that does not apply is dropped by the filter, so it leaves no stray comma, and without
    // any tag the brackets go too.
    const tags = [
      latest && t("model.tag.latest"),
      isFree(provider.id, cost) && t("model.tag.free"),
    ].filter(Boolean);
    const told = tags.length > 0 ? ` (${tags.join(", ")})` : "";
    return `${maker ? t(maker) : provider.name} ${name}${told}`;
  };
  // Empty if the model takes none of the listed inputs; the line is then left out.
  const inputs = () =>
    INPUTS.filter((input) => props.model.capabilities.input[input])
      .map((input) => t(`model.input.${input}`))
      .join(", ");

  return (
    <div class="model-tooltip">
      <strong>{title()}</strong>
      <Show when={inputs()}>
        <span>{t("model.tooltip.allows", { inputs: inputs() })}</span>
      </Show>
      <span>
        {t(`model.tooltip.reasoning.${props.model.capabilities.reasoning ? "allowed" : "none"}`)}
      </span>
      <span>
        {t("model.tooltip.context", { limit: props.model.limit.context.toLocaleString(intl()) })}
      </span>
    </div>
  );
}
