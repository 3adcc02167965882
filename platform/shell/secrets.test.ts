import { expect, test } from "vitest";
import { standIn } from "./fixtures/stand-in";
import { createSecretStore } from "./secrets";

const application = () => ({ name: "Essai", userData: "/nowhere" });

test("a secret goes to the system's key store, never through visible arguments", async () => {
  const calls = standIn("secret-tool", { output: "from the store" });
  const secrets = createSecretStore(application);
  await secrets.set("https://a.fr", "mot de passe");
  expect(await secrets.get("https://a.fr")).toBe("from the store");
  expect(calls()).toEqual([
    {
      args: ["store", "--label=Essai", "service", "Essai", "key", "https://a.fr"],
      input: "mot de passe",
    },
    { args: ["lookup", "service", "Essai", "key", "https://a.fr"], input: "" },
  ]);
});

test("a secret that the system refuses lasts for this run", async () => {
  standIn("secret-tool", { code: 1 });
  const secrets = createSecretStore(application);
  await secrets.set("key", "value");
  expect(await secrets.get("key")).toBe("value");
  // A second store starts with an empty map and the failing lookup reads as null: the value lived
  // in the first store's memory alone.
  expect(await createSecretStore(application).get("key")).toBeNull();
  await secrets.delete("key");
  expect(await secrets.get("key")).toBeNull();
});
