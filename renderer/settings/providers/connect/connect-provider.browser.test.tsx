/*
 * Drives the connect dialog in a browser, with the agent server's answers supplied by the tests. A
 * shared helper opens it for an invented provider; the tests then use clicks and keys, and check
 * texts, focus and the recorded calls. They cover a lone sign-in that ends by itself, a sign-in
 * with questions and a code, a key that is refused first, and a provider that needs no key.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { AuthMethod } from "../../../../platform/agent-server/client";
import { show } from "../../../kit/testing";
import { Toast } from "../../../kit/toast/toast";
import { openSettings } from "../../testing/open-settings";
import ConnectProvider from "./connect-provider";

/**
 * The test's own answers are spread last, so they can add to the default ones or replace them.
 */
async function connect(
  methods: AuthMethod[],
  answers: Parameters<typeof openSettings>[1]["answers"],
) {
  // The toast region stands beside the dialog's element, as the success message has to be visible
  // after the dialog is gone.
  const host = show(() => <Toast.Region />);
  const provider = { id: "atelier", name: "Atelier", source: "api", models: {} };
  const window = await openSettings(() => <ConnectProvider provider="atelier" open={() => {}} />, {
    host: host.appendChild(document.createElement("div")),
    answers: {
      "provider.list": () => ({ all: [provider], connected: [], default: {} }),
      "provider.auth": () => ({ atelier: methods }),
      ...answers,
    },
  });
  onTestFinished(window.close);
  return window;
}

/**
 * The message is the last step of the dialog's completion, so seeing it means that the steps
 * before it are through.
 */
const connected = () => expect.element(page.getByText("Atelier connecté")).toBeVisible();

test("the only way in is taken at once: the dialog waits for the browser, and closes", async () => {
  // Takes the resolver out of the promise, so the test decides when the callback is answered and
  // can look at the waiting dialog first.
  let signIn = (_done: null) => {};
  const { callsOf, state } = await connect([{ type: "oauth", label: "Compte" }], {
    "provider.oauth.authorize": () => ({
      url: "https://atelier.test",
      method: "auto",
      instructions: "Votre code : AB-12",
    }),
    "provider.oauth.callback": () => new Promise((resolve) => (signIn = resolve)),
  });
  // The code is what follows the last colon of the instructions, without the blank.
  await expect.element(page.getByLabelText("Code de confirmation")).toHaveValue("AB-12");
  signIn(null);
  await connected();
  await vi.waitFor(() => expect(state.dialog.active).toBeUndefined());
  expect(callsOf("global.dispose")).toHaveLength(1);
});

test("the keyboard alone gets through: the methods, a question, and the code", async () => {
  const { callsOf } = await connect(
    [
      { type: "api", label: "Clé" },
      {
        type: "oauth",
        label: "Compte",
        prompts: [
          {
            type: "select",
            key: "plan",
            message: "Offre",
            options: [
              { value: "solo", label: "Solo" },
              { value: "equipe", label: "Équipe" },
            ],
          },
          { type: "text", key: "host", message: "Adresse" },
        ],
      },
    ],
    {
      "provider.oauth.authorize": () => ({
        url: "https://atelier.test",
        method: "code",
        instructions: "",
      }),
      "provider.oauth.callback": () => null,
    },
  );
  const option = (name: string) => page.getByRole("option", { name });
  // The first option carries the dialog's own wording for a key, not the label "Clé" that the
  // server sent. It has focus without a click, so one arrow down reaches the sign-in.
  await expect.element(option("Clé API")).toHaveFocus();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(option("Solo")).toHaveFocus();
  // Moves from "Solo" to "Équipe", which is why the plan is "equipe" in the request below.
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(page.getByLabelText("Adresse")).toHaveFocus();
  await userEvent.keyboard("a.test{Enter}");
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await userEvent.keyboard("1234{Enter}");
  await connected();
  // The sign-in is second in the list, hence method 1. Both answers travel together in the one
  // authorize request.
  expect(callsOf("provider.oauth.authorize")[0]).toMatchObject({
    method: 1,
    inputs: { plan: "equipe", host: "a.test" },
  });
});

test("a key that can't be stored stays in its field, with the reason", async () => {
  let isFull = true;
  // Two methods, so that the dialog doesn't choose by itself and the option has to be clicked.
  const methods: AuthMethod[] = [
    { type: "api", label: "Clé" },
    { type: "oauth", label: "Compte" },
  ];
  const { callsOf } = await connect(methods, {
    "auth.set": () => {
      if (isFull) throw new Error("Le disque est plein");
    },
  });
  await userEvent.click(page.getByRole("option", { name: "Clé API" }));
  const field = page.getByLabelText("Clé API Atelier");
  // Sent while empty: the form answers this itself, before anything is stored.
  await userEvent.click(page.getByRole("button", { name: "Continuer" }));
  await expect.element(page.getByText("La clé API est obligatoire")).toBeVisible();
  await field.fill(" sk-1 ");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText(/Le disque est plein/)).toBeVisible();
  // The blanks stay in the field; only the text that is sent is trimmed, as the last check shows
  // with "sk-1".
  await expect.element(field).toHaveValue(" sk-1 ");
  isFull = false;
  await userEvent.keyboard("{Enter}");
  await connected();
  // Looks at the last call, because the refused attempt came before it.
  expect(callsOf("auth.set").at(-1)).toMatchObject({ auth: { type: "api", key: "sk-1" } });
});

test("a provider of one's own that needs no key is connected again without one", async () => {
  // The config entry under the provider's id is what makes the key optional here.
  const own = { npm: "@ai-sdk/openai-compatible", models: { petit: { name: "Petit" } } };
  const { callsOf } = await connect([{ type: "api", label: "Clé" }], {
    "global.config.get": () => ({
      provider: { atelier: own },
      disabled_providers: ["b", "atelier"],
    }),
    "global.config.update": () => ({}),
  });
  await expect.element(page.getByText(/^Optionnel/)).toBeVisible();
  await userEvent.keyboard("{Enter}");
  await connected();
  // Nothing is stored for an empty answer; the provider only leaves the disabled list, and "b"
  // stays on it.
  expect(callsOf("auth.set")).toEqual([]);
  expect(callsOf("global.config.update")).toMatchObject([
    { config: { disabled_providers: ["b"] } },
  ]);
});
