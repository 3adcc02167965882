import * as KitToast from "@kobalte/core/toast";
import { type ComponentProps, For, type JSX, onCleanup, Show, splitProps } from "solid-js";
import { Portal } from "solid-js/web";
import { useI18n } from "../../i18n/ui";
import { mergedClasses } from "../classes";
import { Icon, type IconName } from "../icons/icon";
import { isResting } from "../resting-pointer";
import { Spinner } from "../spinner/spinner";
import "./toast.css";

/** Ends toasts from code: `toaster.dismiss(id)`. */
export { toaster } from "@kobalte/core/toast";

/** How many stand at once; the others wait. Lasting ones must not keep an error from sight. */
const SHOWN_AT_ONCE = 20;
/** An error is read, and often copied. */
const ERROR_MS = 12_000;

interface ToastAction {
  label: string;
  onClick: (() => void) | "dismiss";
}

export interface ToastOptions {
  variant?: "default" | "success" | "error" | "loading" | undefined;
  /** In place of the one that the variant has. */
  icon?: IconName | undefined;
  title?: string | undefined;
  description?: string | undefined;
  actions?: readonly ToastAction[] | undefined;
  /** Stays until someone dismisses it. */
  persistent?: boolean | undefined;
  /** In milliseconds. */
  duration?: number | undefined;
}

type ToastProps = KitToast.ToastRootProps<HTMLLIElement> & ComponentProps<"li">;

function Root(props: ToastProps) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return <KitToast.Root {...rest} data-component="toast" classList={mergedClasses(local)} />;
}

/** Alt+T leads to the list of notices, even an empty one: it is pressed for what a notice offers. */
function goToAction(event: FocusEvent & { currentTarget: HTMLElement }) {
  const { currentTarget: list, target, relatedTarget: from } = event;
  if (target !== list || list.contains(from as Node | null)) return;
  const next = list.querySelector("button") ?? from;
  if (next instanceof HTMLElement) next.focus();
}

function Region(props: KitToast.ToastRegionProps) {
  return (
    <Portal>
      <KitToast.Region
        limit={SHOWN_AT_ONCE}
        {...props}
        data-component="toast-region"
        // The control kit would let the gaps between toasts take clicks meant for the page.
        style={{ "pointer-events": "none" }}
      >
        <KitToast.List data-slot="toast-list" onFocus={goToAction} />
      </KitToast.Region>
    </Portal>
  );
}

function ToastIcon(props: { name: IconName }) {
  return (
    <div data-slot="toast-icon">
      <Icon name={props.name} />
    </div>
  );
}

function Content(props: ComponentProps<"div">) {
  return (
    <div
      {...props}
      data-slot="toast-content"
      // A mouse selects the text; only what is around it swipes the toast away.
      onPointerDown={(event) => {
        if (event.pointerType === "mouse") event.stopPropagation();
      }}
    />
  );
}

function Title(props: ComponentProps<"div">) {
  return <KitToast.Title {...props} data-slot="toast-title" />;
}

function Description(props: ComponentProps<"div">) {
  return <KitToast.Description {...props} data-slot="toast-description" />;
}

function Actions(props: ComponentProps<"div">) {
  return <div {...props} data-slot="toast-actions" />;
}

function CloseButton(props: ComponentProps<"button">) {
  const i18n = useI18n();
  return (
    <KitToast.CloseButton
      {...props}
      data-slot="toast-close-button"
      aria-label={i18n.t("ui.common.dismiss")}
    >
      <Icon name="close" size="small" />
    </KitToast.CloseButton>
  );
}

function ProgressTrack(props: ComponentProps<"div">) {
  return <KitToast.ProgressTrack {...props} data-slot="toast-progress-track" />;
}

function ProgressFill(props: ComponentProps<"div">) {
  return <KitToast.ProgressFill {...props} data-slot="toast-progress-fill" />;
}

export const Toast = Object.assign(Root, {
  Region,
  Icon: ToastIcon,
  Content,
  Title,
  Description,
  Actions,
  CloseButton,
  ProgressTrack,
  ProgressFill,
});

function ActionButton(props: ToastAction): JSX.Element {
  const toast = KitToast.useToastContext();
  /** While its toast leaves, the button still takes the second of two clicks. */
  let isTaken = false;
  return (
    <button
      type="button"
      data-slot="toast-action"
      onClick={() => {
        if (isTaken) return;
        isTaken = true;
        toast.close();
        if (props.onClick !== "dismiss") props.onClick();
      }}
    >
      {props.label}
    </button>
  );
}

const iconOf = ({ icon, variant }: ToastOptions): IconName | undefined =>
  icon ?? (variant === "error" ? "warning" : variant === "success" ? "circle-check" : undefined);

/** Ids of the notices on show, by what they say. */
const told = new Map<string, number>();

/** What a notice says, if saying it twice tells nothing more. */
function wordsOf({ variant, title, description, actions, persistent }: ToastOptions) {
  if (persistent || actions?.length || variant === "loading") return undefined;
  return JSON.stringify([variant, title, description]);
}

/** Keeps a notice among those on show for as long as it is there. */
function remember(words: string, id: number) {
  told.set(words, id);
  onCleanup(() => told.delete(words));
}

/** "Rapprochement créé" is read at a glance, and lies where one works on. */
const isGlance = ({ variant, title, description, actions, persistent }: ToastOptions) =>
  variant === "success" && title && !description && !actions?.length && !persistent;

/**
 * Works from any code of the page; returns the id that `toaster.dismiss` takes. The same notice again
 * takes the place of the first.
 */
export function showToast(options: ToastOptions | string) {
  const toast: ToastOptions = typeof options === "string" ? { description: options } : options;
  const isError = toast.variant === "error";
  const words = wordsOf(toast);

  const draw = (shown: { toastId: number }) => {
    if (words) remember(words, shown.toastId);
    return (
      <Toast
        toastId={shown.toastId}
        duration={toast.duration ?? (isError ? ERROR_MS : undefined)}
        persistent={toast.persistent}
        // Only an error interrupts what a screen reader is saying.
        priority={isError ? "high" : "low"}
        data-variant={toast.variant ?? "default"}
        onPointerMove={(event) => {
          if (isGlance(toast) && !isResting(event)) KitToast.toaster.dismiss(shown.toastId);
        }}
      >
        <Show when={toast.variant === "loading" && !toast.icon}>
          <div data-slot="toast-icon">
            <Spinner />
          </div>
        </Show>
        <Show when={iconOf(toast)}>{(name) => <Toast.Icon name={name()} />}</Show>
        <Toast.Content>
          <Show when={toast.title}>{(title) => <Toast.Title>{title()}</Toast.Title>}</Show>
          <Show when={toast.description}>
            {(description) => <Toast.Description>{description()}</Toast.Description>}
          </Show>
          <Show when={toast.actions?.length}>
            <Toast.Actions>
              <For each={toast.actions}>{(action) => <ActionButton {...action} />}</For>
            </Toast.Actions>
          </Show>
        </Toast.Content>
        <Toast.CloseButton />
      </Toast>
    );
  };

  const before = words === undefined ? undefined : told.get(words);
  if (before === undefined) return KitToast.toaster.show(draw);
  KitToast.toaster.update(before, draw);
  return before;
}
