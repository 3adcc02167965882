/*
 * Pins down what validateCustomProvider returns for accepted and refused forms, each case changing
 * a few fields of one valid form.
 */
import { expect, test } from "vitest";
import { type CustomProviderForm, validateCustomProvider } from "./validate";

/**
 * The spaces around the name and the model id are deliberate: the expected entry has them trimmed.
 * The blank header line must leave no headers option behind.
 */
const form: CustomProviderForm = {
  providerID: "atelier",
  name: " Atelier ",
  baseURL: "http://127.0.0.1:8080/v1",
  apiKey: "",
  models: [{ row: "row-1", id: " petit ", name: "Petit" }],
  headers: [{ row: "row-2", key: "", value: "" }],
};
/**
 * Here "openai" is the one id already taken; the second argument lists what is disabled.
 */
const check = (change: Partial<CustomProviderForm>, disabledProviders: string[] = []) =>
  validateCustomProvider({
    form: { ...form, ...change },
    disabledProviders,
    existingProviderIDs: new Set(["openai"]),
  });

test("a complete form becomes the server's entry, its key kept apart", () => {
  expect(check({ apiKey: " sk-1 " }).result).toEqual({
    providerID: "atelier",
    name: "Atelier",
    key: "sk-1",
    config: {
      npm: "@ai-sdk/openai-compatible",
      name: "Atelier",
      options: { baseURL: "http://127.0.0.1:8080/v1" },
      models: { petit: { name: "Petit" } },
    },
  });
  // A key that names a variable moves to config.env and is not returned as a key.
  const named = check({ apiKey: "{env:CLE}" }).result;
  expect([named?.key, named?.config.env]).toEqual([undefined, ["CLE"]]);
  // With only a space for a name, no variable is left after trimming, so the text counts as a
  // literal key.
  expect(check({ apiKey: "{env: }" }).result?.key).toBe("{env: }");
});

// The added "petit" collides with " petit " only because ids are trimmed before they are compared.
test.each([
  ["an id that is taken", { providerID: "openai" }, { providerID: "exists" }],
  ["a capital letter", { providerID: "Atelier" }, { providerID: "format" }],
  ["an address in capitals", { baseURL: "HTTPS://x" }, { baseURL: "format" }],
  [
    "two models of one name",
    { models: [...form.models, { row: "row-3", id: "petit", name: "" }] },
    { "row-3.id": "duplicate", "row-3.name": "required" },
  ],
  [
    "headers that differ in case only",
    {
      headers: [
        { row: "row-2", key: "X-Id", value: "1" },
        { row: "row-4", key: "x-id", value: "" },
      ],
    },
    { "row-4.key": "duplicate", "row-4.value": "required" },
  ],
])("%s is refused where it stands", (_case, change, expected) => {
  const { errors, result } = check(change);
  expect(result).toBeUndefined();
  // Keeps the last part of each dictionary key, so "provider.custom.error.name.required" is
  // compared as "required".
  const shown = Object.entries(errors).map(([field, key]) => [field, key.split(".").at(-1)]);
  expect(Object.fromEntries(shown)).toEqual(expected);
});

test("a disabled provider's id may be used again", () => {
  expect(check({ providerID: "openai" }, ["openai"]).result?.providerID).toBe("openai");
});
