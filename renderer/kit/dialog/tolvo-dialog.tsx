/*
 * Dresses the shared `Dialog` in the look of the settings pages. `TolvoDialog` builds the whole
 * layout, with a header when there is something to put in it and a body below, while
 * `TolvoSettingsDialog` adds just the shell class and leaves the inside to its caller. The
 * remaining components are styled blocks to be placed among the children.
 */
import * as KitDialog from "@kobalte/core/dialog";
import { type ComponentProps, type JSX, type ParentProps, Show, splitProps } from "solid-js";
import { classNames } from "../classes";
import { Dialog, type DialogProps } from "./dialog";
import "./tolvo-dialog.css";

interface TolvoDialogProps extends DialogProps {
  /** Stands before the title. */
  leading?: JSX.Element;
  /**
   * Ends up both as a class modifier and as `data-variant`; left out, it counts as "default".
   */
  variant?: "default" | "form" | "picker" | "onboarding" | undefined;
  /** Of a wrapper around the children; without it they have none. */
  bodyClass?: string | undefined;
}

/** The product's own dialog, laid out like a page of the settings. */
export function TolvoDialog(props: TolvoDialogProps) {
  // What is named here is kept from `Dialog`. Title, description and action would otherwise reach
  // it through `frame` as well as the header below.
  const [local, frame] = splitProps(props, [
    "title",
    "description",
    "action",
    "leading",
    "variant",
    "bodyClass",
    "class",
    "children",
  ]);
  // A function, so that the value is read anew when the prop changes: "form" gives the class
  // `tolvo-dialog--form`.
  const variant = () => local.variant ?? "default";
  // One of the four is enough for a header. With none, the page is marked `data-bare`; the
  // attribute is absent otherwise, as `undefined` removes it.
  const hasHeader = () =>
    Boolean(local.title || local.description || local.action || local.leading);

  return (
    <Dialog {...frame} class={classNames("tolvo-dialog-shell", local.class)}>
      <div
        class={`settings-dialog tolvo-dialog tolvo-dialog--${variant()}`}
        data-variant={variant()}
      >
        <div
          class="tolvo-settings-page tolvo-dialog-page"
          data-bare={hasHeader() ? undefined : "true"}
        >
          <div class="tolvo-settings-page-inner tolvo-dialog-page-inner">
            <Show when={hasHeader()}>
              <Header
                title={local.title}
                description={local.description}
                action={local.action}
                leading={local.leading}
              />
            </Show>
            <Show when={local.bodyClass} fallback={local.children}>
              <div class={local.bodyClass}>{local.children}</div>
            </Show>
          </div>
        </div>
      </div>
    </Dialog>
  );
}

/**
 * Title and description use the kit's parts, which connect them to the dialog for screen readers.
 * Each part appears only when given, so no empty wrapper is left.
 */
function Header(props: Pick<TolvoDialogProps, "title" | "description" | "action" | "leading">) {
  return (
    <div class="tolvo-settings-header tolvo-dialog-header">
      <div class="tolvo-settings-header-row tolvo-dialog-header-row">
        <Show when={props.leading}>
          <div class="tolvo-dialog-header-leading">{props.leading}</div>
        </Show>
        <Show when={props.title}>
          <KitDialog.Title class="tolvo-settings-header-title tolvo-dialog-header-title">
            {props.title}
          </KitDialog.Title>
        </Show>
        <Show when={props.action}>
          <div class="tolvo-settings-header-actions tolvo-dialog-header-actions">
            {props.action}
          </div>
        </Show>
      </div>
      <Show when={props.description}>
        <KitDialog.Description class="tolvo-settings-header-description tolvo-dialog-header-description">
          {props.description}
        </KitDialog.Description>
      </Show>
    </div>
  );
}

export function TolvoSettingsDialog(props: DialogProps) {
  // The order matters: `focus` stands before the spread, so a caller can override it, while
  // `class` comes after and joins the caller's class to the shell.
  return <Dialog focus="dialog" {...props} class={classNames("tolvo-dialog-shell", props.class)} />;
}

/**
 * Makes a component out of fixed classes. The class is set after the spread, so a caller's own is
 * added and doesn't replace them.
 */
const section = (classes: string) => (props: ComponentProps<"div">) => (
  <div {...props} class={classNames(classes, props.class)} />
);

export const TolvoDialogBody = section("tolvo-settings-section tolvo-dialog-body");
/** A body that a voice reads together with the title, since all it says has to be known for the answer. */
export const TolvoDialogQuestion = (props: ParentProps) => (
  <KitDialog.Description as="div" class="tolvo-settings-section tolvo-dialog-body">
    {props.children}
  </KitDialog.Description>
);
export const TolvoDialogActions = section("tolvo-settings-header-actions tolvo-dialog-actions");
export const TolvoDialogMenu = section("tolvo-settings-section tolvo-dialog-menu");
