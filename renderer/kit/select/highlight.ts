import { type Accessor, createMemo, createSelector, createSignal, createUniqueId } from "solid-js";
import { createTypedWord } from "../typed-word";
import { findByLetters } from "./options";

interface HighlightProps<Option> {
  keyOf: (option: Option) => string;
  textOf: (option: Option) => string;
  onPoint?: ((option: Option) => void) | undefined;
}

/** The option that the keys act on, and the ways to move it. */
export function createHighlight<Option>(
  options: Accessor<readonly Option[]>,
  props: HighlightProps<Option>,
) {
  const id = createUniqueId();
  const [key, setKey] = createSignal<string>();
  const [isByKey, setByKey] = createSignal(false);
  const word = createTypedWord();
  /** It stands on the first option only because it has to stand somewhere: a letter may mean that one too. */
  let isFallback = false;
  /** Since the list opened. */
  let isMoved = false;

  const index = createMemo(() => {
    const current = key();
    if (current === undefined) return -1;
    return options().findIndex((option) => props.keyOf(option) === current);
  });
  const rowId = (place: number) => `${id}-${place}`;

  function point(option: Option | undefined, byKey = false) {
    if (option === undefined) return;
    isFallback = false;
    setByKey(byKey);
    setKey(props.keyOf(option));
    props.onPoint?.(option);
  }

  /** Without one, Enter takes nothing. */
  const mark = (option: Option | undefined) =>
    setKey(option === undefined ? undefined : props.keyOf(option));

  function moveTo(place: number) {
    isMoved = true;
    point(options()[place], true);
    document.getElementById(rowId(place))?.scrollIntoView({ block: "nearest" });
  }

  return {
    index,
    isAt: createSelector(key),
    /** Whether the keys put it where it is: then it has to be seen without a pointer beside it. */
    isByKey,
    isMoved: () => isMoved,
    rowId,
    activeRowId: () => (index() >= 0 ? rowId(index()) : undefined),
    point: (option: Option | undefined) => point(option),
    moveTo,
    /** Starts anew on the first option that passes, or on the first of all, without pointing at it. */
    startAt(isWanted: (option: Option) => boolean) {
      const wanted = options().find(isWanted);
      isFallback = wanted === undefined;
      isMoved = false;
      mark(wanted ?? options()[0]);
    },
    /** Marks what a search found, if anything. */
    find: (isMeant: (option: Option) => boolean) => mark(options().find(isMeant)),
    moveByLetter(letter: string, at: number) {
      const from = isFallback ? -1 : index();
      const found = findByLetters(options().map(props.textOf), word.add(letter, at), from);
      if (found < 0) mark(undefined);
      else moveTo(found);
    },
    isWithinWord: word.isGoingOn,
    forgetLetters: word.forget,
  };
}
