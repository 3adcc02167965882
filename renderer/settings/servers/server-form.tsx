/*
 * Draws four text fields over the controller's form values and keeps no values of its own: each
 * change and the submit go to the controller, and the new state comes back through form(), busy()
 * and error().
 */
import { onMount } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { TextField } from "../../kit/text-field/text-field";
import type { ServerFormValues } from "./form";
import type { ServerManagement } from "./management";

/** Adds a server, or changes one. It is kept once it has answered. */
export function ServerForm(props: { controller: ServerManagement }) {
  const { t } = useLanguage();
  // Set by the url field's ref while the markup is built, which is before onMount runs.
  let address: HTMLInputElement | undefined;
  onMount(() => address?.focus());

  // The name picks the value and goes along with each change; the text only completes the key of
  // the label. The controller's error is shown at the url field alone.
  const field = (
    name: keyof ServerFormValues,
    text: "url" | "name" | "username" | "password",
    placeholder: string,
  ) => (
    <TextField
      ref={(element: HTMLInputElement) => {
        // The four fields share this callback: without the check the last one built, the password,
        // would get the focus.
        if (name === "url") address = element;
      }}
      type={name === "password" ? "password" : "text"}
      autocomplete="off"
      spellcheck={false}
      label={t(`dialog.server.add.${text}`)}
      placeholder={placeholder}
      value={props.controller.form()?.[name]}
      // A disabled field would lose the focus: whoever mistyped goes on in it.
      readOnly={props.controller.busy()}
      error={name === "url" ? props.controller.error() : undefined}
      validationState={name === "url" && props.controller.error() ? "invalid" : "valid"}
      onChange={(typed) => props.controller.handleFormChange(name, typed)}
    />
  );

  // While busy, the disabled submit button also keeps Enter from submitting a second time.
  return (
    <form
      class="server-form"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load a page.
        event.preventDefault();
        void props.controller.submitForm();
      }}
    >
      {field("url", "url", t("dialog.server.add.placeholder"))}
      {field("name", "name", t("dialog.server.add.namePlaceholder"))}
      <div class="server-form-credentials">
        {field("username", "username", t("dialog.server.add.usernamePlaceholder"))}
        {field("password", "password", t("dialog.server.add.passwordPlaceholder"))}
      </div>
      <TolvoDialogActions>
        <TolvoButton type="submit" variant="primary" disabled={props.controller.busy()}>
          {t(
            props.controller.busy()
              ? "dialog.server.add.checking"
              : props.controller.edited()
                ? "common.save"
                : "dialog.server.add.button",
          )}
        </TolvoButton>
      </TolvoDialogActions>
    </form>
  );
}
