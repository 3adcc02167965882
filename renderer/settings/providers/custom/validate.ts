/*
 * Turns the typed form into a server configuration entry, or into errors keyed by field. All
 * fields are checked before anything is returned, so the user sees every problem at once. Values
 * are trimmed first, and the result carries the trimmed ones. The module also recognises such
 * entries later, by their npm package and the presence of models.
 */
import type { ProviderEntry } from "../../../../platform/agent-server/client";
import type { TextKey } from "../../../i18n/dictionary";

export interface ModelRow {
  row: string;
  id: string;
  name: string;
}

export interface HeaderRow {
  row: string;
  key: string;
  value: string;
}

export interface CustomProviderForm {
  providerID: string;
  name: string;
  baseURL: string;
  apiKey: string;
  models: ModelRow[];
  headers: HeaderRow[];
}

/**
 * The key is present only when a literal one was typed; a variable's name is in config.env
 * instead.
 */
interface CustomProviderResult {
  readonly providerID: string;
  readonly name: string;
  readonly key?: string;
  readonly config: ProviderEntry;
}

/** Errors by field; those of a row by its name and the field, "row-3.id". */
export type CustomProviderErrors = Readonly<Record<string, TextKey>>;

export const OPENAI_COMPATIBLE: ProviderEntry["npm"] = "@ai-sdk/openai-compatible";

/** Declared in full by the user: one on his own machine may need no key. */
export const isOwnProvider = (entry: ProviderEntry | undefined) =>
  entry?.npm === OPENAI_COMPATIBLE && Object.keys(entry.models ?? {}).length > 0;

/**
 * Accepts "my-server_2" but neither "-server" nor "Server": the first character must be a
 * lowercase letter or a digit.
 */
const PROVIDER_ID = /^[a-z0-9][a-z0-9_-]*$/;
/**
 * Matches only when the whole text has this form; "x{env:CLE}" is an ordinary key.
 */
const VARIABLE = /^\{env:([^}]+)\}$/;

export function validateCustomProvider(input: {
  form: CustomProviderForm;
  disabledProviders: readonly string[];
  existingProviderIDs: ReadonlySet<string>;
}): { errors: CustomProviderErrors; result?: CustomProviderResult } {
  const { form, disabledProviders, existingProviderIDs } = input;
  const errors: Record<string, TextKey> = {};
  const providerID = form.providerID.trim();
  const name = form.name.trim();
  const baseURL = form.baseURL.trim();

  if (!providerID) errors.providerID = "provider.custom.error.providerID.required";
  else if (!PROVIDER_ID.test(providerID)) {
    errors.providerID = "provider.custom.error.providerID.format";
  } else if (existingProviderIDs.has(providerID) && !disabledProviders.includes(providerID)) {
    // A disabled provider doesn't block its id, so declaring it anew is allowed.
    errors.providerID = "provider.custom.error.providerID.exists";
  }
  if (!name) errors.name = "provider.custom.error.name.required";
  if (!baseURL) errors.baseURL = "provider.custom.error.baseURL.required";
  else if (!/^https?:\/\//.test(baseURL)) errors.baseURL = "provider.custom.error.baseURL.format";

  const models: Record<string, { name: string }> = {};
  for (const { row, ...model } of form.models) {
    const [id, label] = [model.id.trim(), model.name.trim()];
    if (!id) errors[`${row}.id`] = "provider.custom.error.required";
    else if (Object.hasOwn(models, id)) errors[`${row}.id`] = "provider.custom.error.duplicate";
    if (!label) errors[`${row}.name`] = "provider.custom.error.required";
    if (id) models[id] ??= { name: label };
  }

  const headers: Record<string, string> = {};
  const seen = new Set<string>();
  for (const { row, ...header } of form.headers) {
    const [key, value] = [header.key.trim(), header.value.trim()];
    // A line left wholly blank is no header; one with a single side filled is an error on the
    // other side.
    if (!key && !value) continue;
    if (!key) errors[`${row}.key`] = "provider.custom.error.required";
    else if (seen.has(key.toLowerCase())) errors[`${row}.key`] = "provider.custom.error.duplicate";
    if (!value) errors[`${row}.value`] = "provider.custom.error.required";
    // Compared in lower case because HTTP header names ignore case: "x-id" after "X-Id" is a
    // duplicate. The name is sent as typed.
    seen.add(key.toLowerCase());
    headers[key] = value;
  }
  // From here on every field is valid, and the result can be built without further checks.
  if (Object.keys(errors).length > 0) return { errors };

  const apiKey = form.apiKey.trim();
  // "{env: CLE }" gives "CLE"; any other text gives undefined and is kept as the key itself.
  const variable = VARIABLE.exec(apiKey)?.[1]?.trim();
  return {
    errors,
    result: {
      providerID,
      name,
      ...(apiKey && !variable && { key: apiKey }),
      config: {
        npm: OPENAI_COMPATIBLE,
        name,
        ...(variable && { env: [variable] }),
        options: { baseURL, ...(seen.size > 0 && { headers }) },
        models,
      },
    },
  };
}
