import type { ParentProps } from "solid-js";
import { OutlineIcon } from "../icons/outline-icon";

interface TolvoSearchFieldProps extends ParentProps {
  /** Says what is searched, to a screen reader and, unless it shows another text, in the empty field. */
  readonly label: string;
  readonly placeholder?: string | undefined;
  readonly value: string;
  readonly onSearch: (text: string) => void;
  readonly density?: "compact" | undefined;
}

/** Narrows what stands below it; `children` stand at its end. */
export const TolvoSearchField = (props: TolvoSearchFieldProps) => (
  <div class="tolvo-canon-search" data-density={props.density}>
    <OutlineIcon name="search" />
    <input
      type="search"
      placeholder={props.placeholder ?? props.label}
      aria-label={props.label}
      value={props.value}
      onInput={({ currentTarget }) => props.onSearch(currentTarget.value)}
    />
    {props.children}
  </div>
);
