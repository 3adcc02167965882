import { Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { createCopying } from "../../message/copying";

interface BoxCodeProps {
  readonly code: string;
  /** What a click copies; without it there is nothing to report. */
  readonly copies?: string | undefined;
}

/** The code printed beside a box. */
export const BoxCode = (props: BoxCodeProps) => (
  <Show
    when={props.copies}
    fallback={
      <span data-form-case-code data-form-case-copyable="false">
        {props.code}
      </span>
    }
  >
    {(text) => <CopyingCode code={props.code} text={text()} />}
  </Show>
);

function CopyingCode(props: { readonly code: string; readonly text: string }) {
  const { isCopied, copy } = createCopying();
  const name = () =>
    isCopied()
      ? `Montant de la case ${props.code} copié`
      : `Copier le montant de la case ${props.code}`;

  return (
    <Tooltip
      value={isCopied() ? "Copié" : name()}
      placement="top"
      forceOpen={isCopied()}
      class="form-case-trigger"
    >
      <button
        type="button"
        data-form-case-code
        data-form-case-copyable="true"
        data-form-case-copy-value={props.text}
        data-copied={isCopied() || undefined}
        aria-label={name()}
        // The focus stays where one types.
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => {
          event.stopPropagation();
          void copy(props.text);
        }}
      >
        <span data-form-case-label>{props.code}</span>
        <OutlineIcon
          name={isCopied() ? "check" : "copy"}
          data-form-case-copy-icon={isCopied() ? "check" : "copy"}
        />
      </button>
    </Tooltip>
  );
}
