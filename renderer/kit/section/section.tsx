import { type ComponentProps, children, For, type JSX, type ParentProps, Show } from "solid-js";
import { TolvoButton } from "../button/tolvo-button";
import { classNames } from "../classes";
import type { Tone } from "../tone";
import "./section.css";

interface SectionCardProps extends ParentProps {
  /** Without it, lines stay short enough to read. */
  fullWidth?: boolean | undefined;
  class?: string | undefined;
  /** Only "critical" and "warning" colour the card. */
  tone?: Tone | undefined;
  /** "1" for a card inside another one: a stronger ground in place of the edge. */
  toneDepth?: string | undefined;
  "data-testid"?: string | undefined;
}

/** One section of a piece: head, rows, tables. */
export function SectionCard(props: SectionCardProps) {
  return (
    <section
      class={classNames(
        "tolvo-section-card",
        props.fullWidth ? "tolvo-section-card-full" : "tolvo-section-card-default",
        props.class,
      )}
      data-tone={props.tone}
      data-tone-depth={props.toneDepth}
      data-testid={props["data-testid"]}
    >
      {props.children}
    </section>
  );
}

export const SectionHeader = (props: ParentProps) => (
  <div class="tolvo-section-card-header">{props.children}</div>
);

export const SectionBody = (props: ComponentProps<"div">) => (
  <div {...props} class={classNames("tolvo-section-card-body", props.class)} />
);

interface SectionLabelProps {
  title: string;
  count?: number | undefined;
  onAdd?: (() => void) | undefined;
  addLabel?: string | undefined;
}

export function SectionLabel(props: SectionLabelProps) {
  return (
    <div class="tolvo-section-label">
      <span>
        {props.title}
        {props.count === undefined ? "" : ` (${props.count})`}
      </span>
      <Show when={props.onAdd}>
        {(add) => (
          <TolvoButton variant="ghost" size="small" icon="plus-small" onClick={() => add()()}>
            {props.addLabel ?? "Ajouter"}
          </TolvoButton>
        )}
      </Show>
    </div>
  );
}

export const RequiredMark = () => <span class="tolvo-section-required">*</span>;

interface SectionRowProps extends ParentProps {
  label?: JSX.Element;
  labelSuffix?: JSX.Element;
  required?: boolean | undefined;
  /** Shown where there are no children. */
  value?: string | null | undefined;
  mono?: boolean | undefined;
  /** What is wrong with the value. */
  messages?: readonly string[] | undefined;
  align?: string | undefined;
  /** Draws no line below. */
  last?: boolean | undefined;
  rowClass?: string | undefined;
  labelClass?: string | undefined;
  valueClass?: string | undefined;
  /** Of a box around the children; without it they have none. */
  contentClass?: string | undefined;
}

/** A label with its value or its control. */
export function SectionRow(props: SectionRowProps) {
  const control = children(() => props.children);
  const Value = () => (
    <span
      class={classNames(
        "tolvo-section-row-value",
        props.mono ? "tolvo-section-row-value-mono" : undefined,
        props.valueClass,
      )}
    >
      {props.value || "—"}
    </span>
  );
  return (
    <div
      class={classNames("tolvo-section-row", props.rowClass)}
      data-align={props.align}
      data-last={props.last ? "true" : undefined}
    >
      <span class={classNames("tolvo-section-row-label", props.labelClass)}>
        {props.label}
        {props.labelSuffix}
        <Show when={props.required}>
          <RequiredMark />
        </Show>
      </span>
      <Show when={control()} fallback={<Value />}>
        <Show when={props.contentClass} fallback={control()}>
          <div class={props.contentClass}>{control()}</div>
        </Show>
      </Show>
      <Show when={props.messages?.length}>
        <ul class="tolvo-section-row-messages">
          <For each={props.messages}>
            {(message) => <li class="tolvo-section-row-message">{message}</li>}
          </For>
        </ul>
      </Show>
    </div>
  );
}

/** The way out at the left, what goes on at the right. */
export function SectionActionBar(props: { left?: JSX.Element; right?: JSX.Element }) {
  return (
    <div class="tolvo-section-actionbar">
      <div class="tolvo-section-actionbar-left">{props.left}</div>
      <div class="tolvo-section-actionbar-right">{props.right}</div>
    </div>
  );
}
