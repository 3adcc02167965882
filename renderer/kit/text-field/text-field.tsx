/*
 * Renders a text field, of one line or several, on Kobalte's parts. The properties are sorted into
 * three groups: the value and its state go to the root, label, help, error and copying are handled
 * here, and the rest lands on the input or textarea. In a copyable field a click anywhere bubbles
 * to the root, which writes the text to the clipboard; the `copied` signal then changes the
 * button's icon, name and tooltip for a while.
 */
import * as KitTextField from "@kobalte/core/text-field";
import { type ComponentProps, createSignal, Show, splitProps } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../button/icon-button";
import type { Tone } from "../tone";
import { Tooltip } from "../tooltip/tooltip";
import "./text-field.css";

const COPIED_MS = 2_000;

/** The control kit's part of it; everything else goes to the input. */
const FIELD = [
  "name",
  "value",
  "defaultValue",
  "onChange",
  "onKeyDown",
  "required",
  "disabled",
  "readOnly",
  "validationState",
] as const;

/**
 * A property added to the interface must be named here or in `FIELD`, or it falls into `rest` and
 * is set on the input element itself.
 */
const OWN = [
  "label",
  "hideLabel",
  "description",
  "error",
  "variant",
  "tone",
  "copyable",
  "copyKind",
  "multiline",
  "class",
] as const;

interface TextFieldProps extends Omit<ComponentProps<"input">, "value" | "onChange" | "onKeyDown"> {
  value?: string | undefined;
  defaultValue?: string | undefined;
  /**
   * Kobalte's root hands over the new text, not an event, which is why the input's own type for it
   * is left out above.
   */
  onChange?: ((value: string) => void) | undefined;
  onKeyDown?: ((event: KeyboardEvent) => void) | undefined;
  validationState?: "valid" | "invalid" | undefined;
  label?: string | undefined;
  /** Keeps the label for assistive technology alone. */
  hideLabel?: boolean | undefined;
  description?: string | undefined;
  /** Shows while the field is invalid. */
  error?: string | undefined;
  variant?: "normal" | "ghost" | undefined;
  tone?: Tone | undefined;
  /** A click anywhere on the field copies its text. */
  copyable?: boolean | undefined;
  copyKind?: "link" | undefined;
  /** Grows with its text. */
  multiline?: boolean | undefined;
}

export function TextField(props: TextFieldProps) {
  const [field, own, rest] = splitProps(props, FIELD, OWN);
  // One set of properties for two kinds of element, which the control kit types apart.
  const input: object = rest;
  const [copied, setCopied] = createSignal(false);

  async function copy() {
    try {
      await navigator.clipboard.writeText(field.value ?? field.defaultValue ?? "");
    } catch {
      // The browser may refuse the write, for instance without permission. Leaving here keeps
      // `copied` false, so the button never claims a copy that wasn't made.
      return;
    }
    setCopied(true);
    // Each copy starts its own timer and none is cancelled: after copies at 0 and 1,000 ms the
    // sign goes at 2,000 ms.
    setTimeout(() => setCopied(false), COPIED_MS);
  }

  return (
    <KitTextField.Root
      {...field}
      data-component="input"
      data-variant={own.variant ?? "normal"}
      data-tone={own.tone}
      onClick={() => {
        // `void` is enough, as `copy` catches a refused write itself. The root is the one place
        // that listens, so a click on the button copies once, not twice.
        if (own.copyable) void copy();
      }}
    >
      <Show when={own.label}>
        <KitTextField.Label data-slot="input-label" classList={{ "sr-only": own.hideLabel }}>
          {own.label}
        </KitTextField.Label>
      </Show>
      <div data-slot="input-wrapper">
        <Show
          when={own.multiline}
          fallback={<KitTextField.Input {...input} data-slot="input-input" class={own.class} />}
        >
          <KitTextField.TextArea
            autoResize
            rows={1}
            {...input}
            data-slot="input-input"
            class={own.class}
          />
        </Show>
        <Show when={own.copyable}>
          <CopyButton copied={copied()} kind={own.copyKind} />
        </Show>
      </div>
      <Show when={own.description}>
        <KitTextField.Description data-slot="input-description">
          {own.description}
        </KitTextField.Description>
      </Show>
      <KitTextField.ErrorMessage data-slot="input-error">{own.error}</KitTextField.ErrorMessage>
    </KitTextField.Root>
  );
}

/** Copies nothing itself: its click reaches the field. */
function CopyButton(props: { copied: boolean; kind: TextFieldProps["copyKind"] }) {
  const i18n = useI18n();
  // A function, so that icon and text follow `copied` when it changes. The order matters: a fresh
  // copy shows the check mark for links too. `as const` keeps the keys as literal types.
  const look = () => {
    if (props.copied) return { text: "ui.textField.copied", icon: "check" } as const;
    if (props.kind === "link") return { text: "ui.textField.copyLink", icon: "link" } as const;
    return { text: "ui.textField.copyToClipboard", icon: "copy" } as const;
  };
  // Serves as both tooltip and accessible name, so the two can't drift apart.
  const text = () => i18n.t(look().text);
  return (
    <Tooltip
      value={text()}
      placement="top"
      gutter={4}
      skipDelayDuration={0}
      forceOpen={props.copied}
    >
      <IconButton
        type="button"
        icon={look().icon}
        variant="ghost"
        tabIndex={-1}
        data-slot="input-copy-button"
        aria-label={text()}
      />
    </Tooltip>
  );
}
