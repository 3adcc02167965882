import type { Accessor } from "solid-js";

/** Unsaved work that the bar of a piece saves or drops. */
export interface DraftController {
  /** Said in place of the number of changes. */
  readonly label?: string;
  readonly dirtyCount: Accessor<number>;
  readonly isSaving: Accessor<boolean>;
  /** For a moment after a save. */
  readonly isSaved?: Accessor<boolean>;
  readonly error: Accessor<string | undefined>;
  /** What was typed, in words, once nothing can be saved any more. */
  readonly lost?: Accessor<string | undefined>;
  readonly save: () => void;
  /** Gives what brings the dropped work back. */
  readonly cancel: () => (() => void) | undefined;
}
