/*
 * Lays out Kobalte's progress bar with an optional header above its track. The component's own
 * props decide what the header holds, and the others, such as the value and `getValueLabel`, go on
 * to the primitive. With neither children nor a value label there is no header, so such a bar
 * needs an `aria-label` to have a name.
 */
import { Progress as Primitive, type ProgressRootProps } from "@kobalte/core/progress";
import { type ComponentProps, type JSX, Show, splitProps } from "solid-js";
import "./progress.css";

type ProgressProps = Omit<ComponentProps<"div">, "children"> &
  ProgressRootProps & {
    readonly children?: JSX.Element;
    /** The label is read aloud only. */
    readonly hideLabel?: boolean;
    readonly showValueLabel?: boolean;
  };

/** A bar that fills; its children are its label. */
export function Progress(props: ProgressProps) {
  // `splitProps` keeps both halves reactive, where destructuring would read each prop once and the
  // bar would stand still. It also keeps the layout's own props from reaching the primitive.
  const [local, others] = splitProps(props, ["children", "hideLabel", "showValueLabel"]);
  return (
    <Primitive {...others} data-component="progress">
      <Show when={local.children || local.showValueLabel}>
        <div data-slot="progress-header">
          <Show when={local.children}>
            <Primitive.Label
              data-slot="progress-label"
              classList={{ "sr-only": local.hideLabel === true }}
            >
              {local.children}
            </Primitive.Label>
          </Show>
          <Show when={local.showValueLabel}>
            <Primitive.ValueLabel data-slot="progress-value-label" />
          </Show>
        </div>
      </Show>
      <Primitive.Track data-slot="progress-track">
        <Primitive.Fill data-slot="progress-fill" />
      </Primitive.Track>
    </Primitive>
  );
}
