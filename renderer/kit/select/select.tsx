/*
 * Draws a select: a trigger that shows the choice, and a Chooser that offers the options. The
 * caller owns the choice; this code reads it from the props and answers through callbacks, keeping
 * for itself the search text and the running preview. Typed text flows from `query` through
 * `wanted` into the tests `isFound` and `isMeant`, which shape the sections handed to the Chooser.
 * Choices are matched to options by key, not by identity. Closing the popup ends the preview and
 * empties the search.
 */
import {
  type ComponentProps,
  createMemo,
  createSignal,
  type JSX,
  onCleanup,
  Show,
  splitProps,
} from "solid-js";
import { Button, type ButtonProps } from "../button/button";
import { mergedClasses } from "../classes";
import { Icon } from "../icons/icon";
import { groupItems } from "../list/filter";
import { plainText } from "../plain-text";
import type { Tone } from "../tone";
import { Chooser } from "./chooser";
import { accountMeant, meantBy, searchFor } from "./options";

/**
 * The div's own `onSelect` is left out because that name has another meaning here, and `class`
 * because it does not go to the outer div.
 */
export interface SelectProps<Option>
  extends Omit<ComponentProps<"div">, "children" | "onSelect" | "class" | "classList"> {
  options: readonly Option[];
  /**
   * Matched by key, so a fresh copy of an option counts as that option.
   */
  current?: Option | undefined;
  /** The key of an option; itself when absent. */
  value?: ((option: Option) => string) | undefined;
  label?: ((option: Option) => string) | undefined;
  /**
   * Draws a row in the popup; the trigger keeps showing the text from `label`.
   */
  children?: ((option: Option) => JSX.Element) | undefined;
  /**
   * With groups, a search keeps the given order instead of moving the best matches up.
   */
  groupBy?: ((option: Option) => string) | undefined;
  placeholder?: string | undefined;
  onSelect?: ((option: Option | undefined) => void) | undefined;
  /** Choosing the chosen option once more clears the choice; `onSelect` then gets nothing. */
  clearable?: boolean | undefined;
  /**
   * Switches to `currentMultiple` and `onSelectMultiple`; `current` and `onSelect` are then not
   * used.
   */
  multiple?: boolean | undefined;
  currentMultiple?: Option[] | undefined;
  /**
   * Gets the whole new choice, not the difference; an added option comes last.
   */
  onSelectMultiple?: ((options: Option[]) => void) | undefined;
  /** Shows what an option would do; what it returns takes that back. */
  // biome-ignore lint/suspicious/noConfusingVoidType: callers that have nothing to take back return nothing
  onHighlight?: ((option: Option) => (() => void) | undefined | void) | undefined;
  onOpenChange?: ((open: boolean) => void) | undefined;
  search?: boolean | undefined;
  /** In the empty search field. */
  searchPlaceholder?: string | undefined;
  /** Makes an option of a text that none of them has: it is offered last. */
  asNew?: ((text: string) => Option) | undefined;
  /** What an option is found by besides its text and key. */
  foundBy?: ((option: Option) => string | readonly string[] | undefined) | undefined;
  tone?: Tone | undefined;
  /**
   * "canon" draws a plain button, which takes no `size`, `variant` or `tone`; otherwise the kit's
   * Button is used.
   */
  triggerVariant?: "settings" | "canon" | undefined;
  triggerStyle?: JSX.CSSProperties | undefined;
  /**
   * An `aria-label` or `aria-labelledby` in here names the popup as well.
   */
  triggerProps?: ButtonProps | undefined;
  valueClass?: string | undefined;
  /** For the trigger, the popup and every row. */
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
  size?: ButtonProps["size"];
  variant?: ButtonProps["variant"];
  disabled?: boolean | undefined;
}

/**
 * Props that stay in this component. A prop of its own that is missing here would be spread on the
 * outer div with the rest.
 */
const OWN = [
  "options",
  "current",
  "value",
  "label",
  "children",
  "groupBy",
  "placeholder",
  "onSelect",
  "clearable",
  "multiple",
  "currentMultiple",
  "onSelectMultiple",
  "onHighlight",
  "onOpenChange",
  "search",
  "searchPlaceholder",
  "asNew",
  "foundBy",
  "tone",
  "triggerVariant",
  "triggerStyle",
  "triggerProps",
  "valueClass",
  "class",
  "classList",
  "size",
  "variant",
  "disabled",
] as const;

/** A choice that has no room is read where the pointer rests on it. */
function tellCutChoice({ currentTarget: box }: { currentTarget: HTMLElement }) {
  const text = document.createRange();
  // Its box may hold the longest option too, unseen.
  text.selectNodeContents(box);
  // Allows one pixel, since the range is measured in fractions and `clientWidth` is rounded: text
  // of 120.4 in a box of 120 is not cut, 121.5 is. The title is set anew on each pointer entry, so
  // an old one does not outlive its choice.
  const isCut = text.getBoundingClientRect().width > box.clientWidth + 1;
  box.title = isCut ? (box.textContent ?? "") : "";
}

export function Select<Option>(props: SelectProps<Option>) {
  const [local, root] = splitProps(props, OWN);
  const [query, setQuery] = createSignal("");
  let preview: { key: string; end: (() => void) | undefined } | undefined;

  // Options that are plain objects need `value`: without it each becomes "[object Object]", and
  // choosing one would mark them all.
  const keyOf = (option: Option) => local.value?.(option) ?? String(option);
  const textOf = (option: Option) => local.label?.(option) ?? String(option);

  const chosen = createMemo(() => {
    // Only undefined and null mean no choice; an option such as 0 or "" counts as chosen.
    const single = local.current === undefined || local.current === null ? [] : [local.current];
    return local.multiple ? (local.currentMultiple ?? []) : single;
  });
  // Undefined rather than "false", so that the attribute is absent while something is chosen.
  const isEmpty = () => (chosen().length === 0 ? "true" : undefined);
  const chosenKeys = createMemo(() => new Set(chosen().map(keyOf)));
  const isChosen = (option: Option) => chosenKeys().has(keyOf(option));

  // `flat` lets `foundBy` give nothing, one string or a list: undefined adds no text, "a" adds
  // one, ["a", "b"] adds two.
  const textsOf = (option: Option) => [
    textOf(option),
    keyOf(option),
    ...[local.foundBy?.(option) ?? []].flat(),
  ];
  // The typed text stands as long as it finds at least one option. Only when it finds none is
  // `accountMeant` asked, with the keys of all options, for what to search instead.
  const wanted = createMemo(() => {
    const found = searchFor(query(), textsOf);
    return !found || local.options.some(found)
      ? query()
      : accountMeant(query(), new Set(local.options.map(keyOf)));
  });
  const isFound = createMemo(() => searchFor(wanted(), textsOf));
  const isMeant = createMemo(() => meantBy(wanted(), textsOf, local.options));
  // Without a search, every option is shown. During one, chosen options stay even if they do not
  // match. The new option is made from the typed text, not from `wanted`, and is left out if a
  // shown option already has that text.
  const sections = createMemo(() => {
    const [found, meant] = [isFound(), isMeant()];
    if (!found || !meant) return groupItems(local.options, { groupBy: local.groupBy });
    const options = local.options.filter((option) => found(option) || isChosen(option));
    // Enter takes the first that one sees.
    const sorted = options.toSorted((one, other) => Number(meant(other)) - Number(meant(one)));
    const typed = query().trim();
    const isKnown = options.some((option) => plainText(textOf(option)) === plainText(typed));
    const added = local.asNew && !isKnown ? [local.asNew(typed)] : [];
    return groupItems([...(local.groupBy ? options : sorted), ...added], {
      groupBy: local.groupBy,
    });
  });

  // The field's input goes back into `query`, which renews the sections. Undefined when the caller
  // wants no search.
  const search = createMemo(() =>
    local.search
      ? {
          text: query(),
          onInput: setQuery,
          isMeant: isMeant(),
          placeholder: local.searchPlaceholder,
        }
      : undefined,
  );

  const text = () => {
    if (chosen().length === 0) return local.placeholder ?? "";
    // The options know the present text of a choice that was made earlier.
    const known = (option: Option) =>
      local.options.find((other) => keyOf(other) === keyOf(option)) ?? option;
    return chosen()
      .map((option) => textOf(known(option)))
      .join(", ");
  };

  /** Keeps a settings select as wide as its longest option, whichever is chosen. */
  const longestText = createMemo(() => {
    // Length is counted in characters, not in drawn width; among equals the first stays.
    // "Mensuelle" (9) and "Trimestrielle" (13) give the latter.
    if (local.triggerVariant !== "settings") return undefined;
    return local.options
      .map(textOf)
      .reduce((longest, other) => (other.length > longest.length ? other : longest), "");
  });

  // Forgetting the preview makes a second call harmless, as when a choice is followed by the popup
  // closing.
  function endPreview() {
    preview?.end?.();
    preview = undefined;
  }
  onCleanup(endPreview);

  function point(option: Option) {
    const key = keyOf(option);
    // Moving about within one row must not start its preview again.
    if (!local.onHighlight || preview?.key === key) return;
    // The old preview is taken back before the new one starts, so two never overlap. The key is
    // kept even if there is nothing to take back, or the same row would be reported again.
    preview?.end?.();
    preview = { key, end: local.onHighlight(option) ?? undefined };
  }

  function choose(option: Option) {
    if (local.multiple) {
      // With a and b chosen, choosing a reports [b], and choosing c reports [a, b, c]. The preview
      // is left running here, until another option is pointed at or the popup closes.
      const others = chosen().filter((other) => keyOf(other) !== keyOf(option));
      local.onSelectMultiple?.(isChosen(option) ? others : [...others, option]);
      return;
    }
    // Choosing the chosen option again is not reported, unless it clears the choice. `isFound`
    // depends on the query, so this has to run before closing empties it.
    if (!isChosen(option)) local.onSelect?.(option);
    // Whoever has searched for the chosen option wants to keep it.
    else if (local.clearable && !isFound()) local.onSelect?.(undefined);
    endPreview();
  }

  return (
    <div
      {...root}
      data-component="select"
      data-tone={local.tone}
      data-trigger-style={local.triggerVariant}
    >
      <Chooser
        sections={sections()}
        keyOf={keyOf}
        textOf={textOf}
        isChosen={isChosen}
        onChoose={choose}
        multiple={local.multiple}
        onPoint={point}
        onOpenChange={(open) => {
          // The caller hears of the closing before the preview is taken back. Emptying the query
          // lets the next opening start without the old search.
          local.onOpenChange?.(open);
          if (open) return;
          endPreview();
          setQuery("");
        }}
        search={search()}
        row={(option) => local.children?.(option) ?? textOf(option)}
        label={local.triggerProps?.["aria-label"]}
        labelledBy={local.triggerProps?.["aria-labelledby"]}
        disabled={local.disabled}
        tone={local.tone}
        triggerStyle={local.triggerVariant}
        class={local.class}
        classList={local.classList}
      >
        {(trigger) => {
          // Gives the value an id of its own, so that the trigger's name can include it.
          const valueId = `${trigger.id}-value`;
          /** A name given from outside comes before the value, not in its place. */
          const labelledBy = () => {
            // A given id "t" and a trigger "s" make "t s-value". With only an `aria-label`, the
            // trigger points to itself, so that its label is read before the value. With neither,
            // the button is named by its content.
            const given = local.triggerProps?.["aria-labelledby"];
            const name = given ?? (local.triggerProps?.["aria-label"] && trigger.id);
            return name && `${name} ${valueId}`;
          };
          // Built once and used by whichever button is shown; the two are never shown together, so
          // these nodes have one place at a time.
          const parts = (
            <>
              <span
                id={valueId}
                data-slot="select-select-trigger-value"
                data-longest={longestText()}
                class={local.valueClass}
                onPointerOver={tellCutChoice}
              >
                {text()}
              </span>
              <span data-slot="select-select-trigger-icon">
                <Icon
                  name={local.triggerVariant === "settings" ? "selector" : "chevron-down"}
                  size="small"
                />
              </span>
            </>
          );
          // The order of the spreads matters: what the Chooser sets on the trigger wins over
          // `triggerProps`, and the attributes written after both win over either.
          return (
            <Show
              when={local.triggerVariant === "canon"}
              fallback={
                <Button
                  {...local.triggerProps}
                  {...trigger}
                  aria-labelledby={labelledBy()}
                  data-slot="select-select-trigger"
                  data-empty={isEmpty()}
                  type="button"
                  size={local.size}
                  variant={local.variant}
                  tone={local.tone}
                  style={local.triggerStyle}
                  disabled={local.disabled}
                  class={local.class}
                  classList={local.classList}
                >
                  {parts}
                </Button>
              }
            >
              <button
                {...local.triggerProps}
                {...trigger}
                aria-labelledby={labelledBy()}
                data-slot="select-select-trigger"
                data-empty={isEmpty()}
                type="button"
                style={local.triggerStyle}
                disabled={local.disabled}
                classList={mergedClasses(local, "tolvo-canon-select")}
              >
                {parts}
              </button>
            </Show>
          );
        }}
      </Chooser>
    </div>
  );
}
