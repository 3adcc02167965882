/*
 * Collects the fields of a self-declared provider in a Solid store and saves them to the agent
 * server. Submitting passes the form to validateCustomProvider: errors come back keyed by field
 * and stay in a signal that the inputs read, while a result goes on to the client and the
 * configuration. The form store, the errors and the saving flag live in the dialog, and Rows only
 * reports edits through callbacks. Field names are the link between the two sides, so an input and
 * the validator must build the same key for one field.
 */
import { createSignal, For, type JSX, Show } from "solid-js";
import { createStore } from "solid-js/store";
import { isSetAddress, supportUrls } from "../../../../bridge/addresses";
import { useLanguage } from "../../../foundation/language/context";
import { IconButton } from "../../../kit/button/icon-button";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions } from "../../../kit/dialog/tolvo-dialog";
import { Link } from "../../../kit/link/link";
import { TextField } from "../../../kit/text-field/text-field";
import { useServerSDK, useServerSync } from "../../../sync/bundles/contexts";
import { BackButton } from "../../blocks/back-button";
import { showRequestError } from "../../notices";
import { providerConnected } from "../notices";
import type { ProviderViewProps } from "../view";
import {
  type CustomProviderErrors,
  type CustomProviderForm,
  type HeaderRow,
  type ModelRow,
  validateCustomProvider,
} from "./validate";
import "./custom-provider.css";

/**
 * Counts across the module, so reopening the dialog never reuses a row name. A first opening takes
 * row-1 for its model and row-2 for its header, and the next line added is row-3.
 */
let lastRow = 0;
const newRow = () => `row-${++lastRow}`;

/** Declares a provider that speaks the usual chat protocol, on this machine or elsewhere. */
export default function DialogCustomProvider(
  props: ProviderViewProps & { back: "close" | "select" },
) {
  const dialog = useDialog();
  const { t } = useLanguage();
  const { client } = useServerSDK();
  const sync = useServerSync();
  let fields: HTMLFormElement | undefined;
  const [saving, setSaving] = createSignal(false);
  // Holds dictionary keys rather than sentences; errorOf translates them when an input reads them.
  const [errors, setErrors] = createSignal<CustomProviderErrors>({});
  // Both lists begin with one blank line. Left blank, the header line is ignored by the
  // validation, but the model line is refused.
  const [form, setForm] = createStore<CustomProviderForm>({
    providerID: "",
    name: "",
    baseURL: "",
    apiKey: "",
    models: [{ row: newRow(), id: "", name: "" }],
    headers: [{ row: newRow(), key: "", value: "" }],
  });

  // Drops one field's error and keeps the rest: with errors on name and baseURL, correcting name
  // leaves baseURL marked. Nothing is validated again until the next submit.
  function corrected(field: string) {
    setErrors(({ [field]: _gone, ...others }) => others);
  }
  const errorOf = (field: string) => {
    const key = errors()[field];
    return key && t(key);
  };

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    // A second submit event during a save would otherwise send the same calls twice.
    if (saving()) return;
    const disabledProviders = sync.data.config.disabled_providers ?? [];
    // The ids already taken and the disabled ones go in together, because a taken id is accepted
    // when its provider is disabled.
    const checked = validateCustomProvider({
      form,
      disabledProviders,
      existingProviderIDs: new Set(sync.data.provider.all.keys()),
    });
    // Set on success too, where the empty object clears what an earlier attempt left.
    setErrors(checked.errors);
    // The result is missing exactly when there is at least one error. The focus then goes to the
    // first invalid element in document order, looked up after this handler has returned.
    if (!checked.result) {
      // It may stand below what is on screen.
      queueMicrotask(() => fields?.querySelector<HTMLElement>("[aria-invalid=true]")?.focus());
      return;
    }
    const { providerID, name, key, config } = checked.result;
    setSaving(true);
    try {
      // The key travels through auth and is never part of config. It is undefined when the field
      // was left empty or names a variable as in {env:CLE}, and then no credential is set.
      if (key) await client.auth.set({ providerID, auth: { type: "api", key } });
      // The others' list is left alone: it may not have been read yet.
      const wasDisabled = disabledProviders.includes(providerID);
      // Sends this provider's entry alone. The disabled list is added only if it held this id:
      // from ["a", "atelier"], declaring atelier sends ["a"].
      await sync.updateConfig({
        provider: { [providerID]: config },
        ...(wasDisabled && {
          disabled_providers: disabledProviders.filter((id) => id !== providerID),
        }),
      });
      // Reached only once both calls have succeeded; a failure skips to the catch, and the dialog
      // stays open with what was typed.
      dialog.close();
      providerConnected(t, name);
    } catch (error) {
      showRequestError(t, error);
    } finally {
      // Runs after success and failure alike, so that the form can be submitted again after an
      // error.
      setSaving(false);
    }
  }

  // Builds one of the four plain text inputs. The name serves at once as store key, error key and
  // part of the dictionary key, so renaming one means changing the validator and the dictionary
  // too.
  const field = (name: "providerID" | "name" | "baseURL" | "apiKey", description?: string) => (
    <TextField
      label={t(`provider.custom.field.${name}.label`)}
      placeholder={t(`provider.custom.field.${name}.placeholder`)}
      description={description}
      type={name === "apiKey" ? "password" : "text"}
      autocomplete="off"
      value={form[name]}
      error={errorOf(name)}
      validationState={errors()[name] ? "invalid" : "valid"}
      onChange={(text) => {
        setForm(name, text);
        // The message goes away at the first change, even if the new text is no better.
        corrected(name);
      }}
    />
  );

  return (
    <TolvoDialog
      title={t("provider.custom.title")}
      variant="form"
      size="large"
      leading={
        <BackButton
          label={t("common.goBack")}
          onClick={() => {
            // The arrow undoes the way in: opened from the settings tab it closes, opened from the
            // list of providers it shows that list again.
            if (props.back === "close") dialog.close();
            else props.open({ kind: "select" });
          }}
        />
      }
    >
      <form ref={fields} class="custom-provider" onSubmit={submit}>
        <Show when={isSetAddress(supportUrls.documentation)}>
          <p class="custom-provider-intro">
            {t("provider.custom.description.prefix")}
            <Link href={`${supportUrls.documentation}getting-started/configuration`}>
              {t("provider.custom.description.link")}
            </Link>
            {t("provider.custom.description.suffix")}
          </p>
        </Show>
        {field("providerID", t("provider.custom.field.providerID.description"))}
        {field("name")}
        {field("baseURL")}
        {field("apiKey", t("provider.custom.field.apiKey.description"))}
        <Rows<ModelRow>
          title={t("provider.custom.models.label")}
          rows={form.models}
          fields={["id", "name"]}
          labelOf={(name) => t(`provider.custom.models.${name}.label`)}
          placeholderOf={(name) => t(`provider.custom.models.${name}.placeholder`)}
          errorOf={errorOf}
          removeLabel={t("provider.custom.models.remove")}
          addLabel={t("provider.custom.models.add")}
          onInput={(index, name, text) => setForm("models", index, { [name]: text })}
          onCorrected={corrected}
          onRemove={(row) => setForm("models", (rows) => rows.filter((each) => each.row !== row))}
          onAdd={() => setForm("models", (rows) => [...rows, { row: newRow(), id: "", name: "" }])}
        />
        <Rows<HeaderRow>
          title={t("provider.custom.headers.label")}
          rows={form.headers}
          fields={["key", "value"]}
          labelOf={(name) => t(`provider.custom.headers.${name}.label`)}
          placeholderOf={(name) => t(`provider.custom.headers.${name}.placeholder`)}
          errorOf={errorOf}
          removeLabel={t("provider.custom.headers.remove")}
          addLabel={t("provider.custom.headers.add")}
          onInput={(index, name, text) => setForm("headers", index, { [name]: text })}
          onCorrected={corrected}
          onRemove={(row) => setForm("headers", (rows) => rows.filter((each) => each.row !== row))}
          onAdd={() =>
            setForm("headers", (rows) => [...rows, { row: newRow(), key: "", value: "" }])
          }
        />
        <TolvoDialogActions>
          <TolvoButton type="submit" variant="primary" size="large" disabled={saving()}>
            {t(saving() ? "common.saving" : "common.submit")}
          </TolvoButton>
        </TolvoDialogActions>
      </form>
    </TolvoDialog>
  );
}

/**
 * Shared by models and headers. The row property identifies a line and is no input, which is why
 * the field types exclude it.
 */
interface RowsProps<Row extends { readonly row: string }> {
  title: string;
  rows: readonly Row[];
  fields: readonly Exclude<keyof Row & string, "row">[];
  labelOf: (field: Exclude<keyof Row & string, "row">) => string;
  placeholderOf: (field: Exclude<keyof Row & string, "row">) => string;
  /**
   * Takes the combined name of a line and its field, such as "row-3.id", not the field alone.
   */
  errorOf: (field: string) => string | undefined;
  removeLabel: string;
  addLabel: string;
  /**
   * Edits go by position, since the store is addressed by index, whereas onRemove takes the line's
   * lasting name.
   */
  onInput: (index: number, field: string, text: string) => void;
  onCorrected: (field: string) => void;
  onRemove: (row: string) => void;
  onAdd: () => void;
}

/** Lines of two fields each, of which at least one stays. */
function Rows<Row extends { readonly row: string }>(props: RowsProps<Row>): JSX.Element {
  // For keeps a line's elements as long as its object is the same. The store merges an edit into
  // that object, so typing doesn't rebuild the input; replacing the object on each edit would.
  return (
    <fieldset class="custom-provider-rows">
      <legend>{props.title}</legend>
      <For each={props.rows}>
        {(row, index) => (
          <div class="custom-provider-row">
            <For each={props.fields}>
              {(name) => {
                // Must match the keys that validateCustomProvider writes, or the error would never
                // show.
                const id = `${row.row}.${name}`;
                return (
                  <TextField
                    hideLabel
                    label={props.labelOf(name)}
                    placeholder={props.placeholderOf(name)}
                    value={String(row[name])}
                    error={props.errorOf(id)}
                    validationState={props.errorOf(id) ? "invalid" : "valid"}
                    onChange={(text) => {
                      // The index is read at the time of the edit, because lines move: once the
                      // first of three is removed, the second is edited at 0.
                      props.onInput(index(), name, text);
                      props.onCorrected(id);
                    }}
                  />
                );
              }}
            </For>
            <IconButton
              type="button"
              icon="trash"
              variant="ghost"
              aria-label={props.removeLabel}
              disabled={props.rows.length === 1}
              onClick={() => props.onRemove(row.row)}
            />
          </div>
        )}
      </For>
      <TolvoButton type="button" variant="ghost" size="small" onClick={() => props.onAdd()}>
        {props.addLabel}
      </TolvoButton>
    </fieldset>
  );
}
