import { Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { createCopying } from "../../message/copying";

interface BoxCodeProps {
  /** None where the paper form has none, or has told it before. */
  readonly code: string | null;
  /** What a click copies; without it there is nothing to report. */
  readonly copies?: Copied | undefined;
}

interface Copied {
  readonly text: string;
  /** "la case 08" */
  readonly place: string;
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
    {(copied) => <CopyingCode code={props.code} {...copied()} />}
  </Show>
);

function CopyingCode(props: Copied & { readonly code: string | null }) {
  const { isCopied, copy } = createCopying();
  const name = () =>
    isCopied() ? `Montant de ${props.place} copié` : `Copier le montant de ${props.place}`;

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
        <Show when={props.code}>{(code) => <span data-form-case-label>{code()}</span>}</Show>
        <OutlineIcon
          name={isCopied() ? "check" : "copy"}
          data-form-case-copy-icon={isCopied() ? "check" : "copy"}
        />
      </button>
    </Tooltip>
  );
}
