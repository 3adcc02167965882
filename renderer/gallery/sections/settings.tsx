/*
 * Offers one button per settings dialog and opens the chosen one with prepared data in place of a
 * live server. The small builders make models, providers and commands; these are gathered into
 * answers, keyed by request, and items, keyed by storage name. Each entry of samples pairs a
 * function that creates a dialog with the input it needs. Pressing a button puts a fresh element
 * in the page and hands the pair to openSettings with that element as host.
 */
import { For, type JSX, type ParentProps } from "solid-js";
import type { Model } from "../../../platform/agent-server/client";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoDialog } from "../../kit/dialog/tolvo-dialog";
import DialogSettings from "../../settings/dialog/dialog-settings";
import DialogManageModels from "../../settings/models/manage-models";
import DialogSelectModelUnpaid from "../../settings/models/select-model-unpaid";
import DialogSelectServer from "../../settings/servers/select-server";
import { StatusPopoverBody, StatusPopoverServerBody } from "../../settings/status/status-popover";
import { openSettings } from "../../settings/testing/open-settings";
import { LocalProvider, useLocal } from "../../state/models/local";
import { SDKProvider } from "../../sync/bundles/contexts";
import type { Section } from "../section";

/**
 * Only the id and name vary: every model accepts text, images and PDF, reasons, and has the same
 * context limit.
 */
const model = (id: string, name: string): Model => ({
  id,
  name,
  capabilities: {
    input: { text: true, image: true, audio: false, video: false, pdf: true },
    reasoning: true,
  },
  limit: { context: 200_000 },
});
/**
 * Turns the list of models into a record keyed by id. With no models the record is empty, and of
 * two models with the same id the later one would stay.
 */
const provider = (id: string, name: string, source: string, ...models: Model[]) => ({
  id,
  name,
  source,
  models: Object.fromEntries(models.map((each) => [each.id, each])),
});

/**
 * The order matters: free takes the entries from place 3 on, which are the three providers without
 * models. The first three have models and are the ones that answers lists as connected.
 */
const all = [
  provider(
    "anthropic",
    "Anthropic",
    "api",
    model("claude-haiku-4-5", "Claude Haiku 4.5"),
    model("claude-opus-4-1", "Claude Opus 4.1"),
    model("claude-sonnet-4-5", "Claude Sonnet 4.5 (latest)"),
  ),
  provider("mistral", "Mistral", "env", model("mistral-large", "Mistral Large 3")),
  provider(
    "bureau",
    "Cabinet Le Gall-Tanguy et associés, serveur du bureau de Concarneau",
    "config",
    model(
      "bureau/lecture-pieces-grande-fenetre-2026-10",
      "Modèle de lecture des pièces et des relevés bancaires, grande fenêtre",
    ),
  ),
  provider("openai", "OpenAI", "api"),
  provider("google", "Google", "api"),
  provider("openrouter", "OpenRouter", "api"),
];

/**
 * The connected ids must match provider ids in all. Answers are functions, so each call builds a
 * new outer object, though the all array inside it is shared.
 */
const answers = {
  "provider.list": () => ({ all, connected: ["anthropic", "mistral", "bureau"], default: {} }),
};
const health = { "/global/health": () => ({ healthy: true, version: "1.4.2" }) };
/**
 * Returns a promise that never settles, which holds "Models being read" in its waiting state for
 * as long as the dialog is open.
 */
const never = () => new Promise<never>(() => {});

/**
 * Stored items are strings, hence the JSON. The second server has no displayName, which covers an
 * entry known by its address alone.
 */
const servers = {
  "ferrolin.global.dat:server": JSON.stringify({
    list: [
      { type: "http", displayName: "Bureau", http: { url: "http://192.168.1.20:4096" } },
      {
        type: "http",
        http: { url: "https://comptabilite.atelier-morel-et-filles.example/agent/tolvo" },
      },
    ],
    projects: {},
    lastProject: {},
  }),
};

/**
 * An omitted keybind or description is undefined, and JSON.stringify drops such keys.
 * "settings.open" is therefore stored with its title alone, and "session.undo" passes undefined
 * explicitly to give a description without a keybind.
 */
const command = (title: string, keybind?: string, description?: string) => ({
  title,
  keybind,
  description,
});
const commands = {
  "ferrolin.global.dat:command.catalog.v1": JSON.stringify({
    "tab.close": command("Fermer l’onglet", "mod+w", "Fermer l’onglet affiché"),
    "input.focus": command("Focus sur l’entrée", "ctrl+l", "Aller au champ de saisie"),
    "settings.open": command("Ouvrir les paramètres"),
    "session.undo": command("Annuler", undefined, "Annuler le dernier message"),
    "session.archive": command("Archiver la session", "mod+shift+backspace"),
    "message.next": command("Message suivant", "mod+alt+]", "Aller à votre message suivant"),
    "file.open": command("Ouvrir un fichier", "mod+k,mod+p"),
    "model.choose": command("Choisir le modèle", "mod+'", "Choisir un autre modèle"),
  }),
};

/**
 * The single connected provider comes first, followed by the ones from all that have no models, so
 * the dialog has one usable model and three providers not yet connected.
 */
const free = {
  "provider.list": () => ({
    all: [
      provider("ferrolin", "Kyt", "api", model("kyt-lecture", "Kyt Lecture (latest)")),
      ...all.slice(3),
    ],
    connected: ["ferrolin"],
    default: {},
  }),
};
/**
 * One server for each of four states; the failed one also carries an error text.
 */
const tools = {
  "mcp.status": () => ({
    "vor-evovuz": { status: "connected" },
    agenda: { status: "needs_auth" },
    courrier: { status: "failed", error: "ECONNREFUSED" },
    archives: { status: "disabled" },
  }),
};

const InFolder = (props: ParentProps) => (
  <SDKProvider directory="/boulangerie">{props.children}</SDKProvider>
);
const FreeModels = () => {
  // useLocal has to run beneath LocalProvider, so it is called inside this inner component. Called
  // directly in the body of FreeModels, it would run before that provider exists.
  const Choice = () => <DialogSelectModelUnpaid model={useLocal().model} />;
  return (
    <InFolder>
      <LocalProvider>
        <Choice />
      </LocalProvider>
    </InFolder>
  );
};
const Status = () => (
  <InFolder>
    <TolvoDialog fit>
      <StatusPopoverBody />
    </TolvoDialog>
  </InFolder>
);

/**
 * The host is left out because Settings adds it at each press.
 */
type Input = Omit<Parameters<typeof openSettings>[1], "host">;
/**
 * Returns a function and not an element, so a dialog is created only when it is called, not while
 * samples is being built.
 */
const tab = (value: string) => () => <DialogSettings defaultTab={value} />;

/**
 * The keys are the button titles, and their order here is the order of the buttons. An entry
 * without input, such as "No provider", spreads undefined, which adds nothing, so openSettings
 * gets only the host.
 */
const samples: Record<string, [dialog: () => JSX.Element, input?: Input]> = {
  General: [tab("general"), { answers }],
  Shortcuts: [tab("shortcuts"), { answers, items: commands }],
  Providers: [tab("providers"), { answers }],
  "No provider": [tab("providers")],
  Models: [tab("models"), { answers }],
  "No model": [tab("models")],
  "Models being read": [tab("models"), { answers: { "provider.list": never } }],
  "Choice of models": [() => <DialogManageModels />, { answers }],
  "Free models": [() => <FreeModels />, { answers: free }],
  Servers: [() => <DialogSelectServer />, { answers: health, items: servers }],
  "Status of servers": [
    () => (
      <TolvoDialog fit>
        <StatusPopoverServerBody />
      </TolvoDialog>
    ),
    { answers: health, items: servers },
  ],
  Status: [() => <Status />, { answers: { ...health, ...tools }, items: servers }],
};

const Settings = () => {
  let host: HTMLDivElement | undefined;
  return (
    <div class="gallery-row">
      <For each={Object.entries(samples)}>
        {([title, [dialog, input]]) => (
          <TolvoButton
            onClick={() => {
              // Each press replaces the former element with a new one, so no dialog is opened into
              // an element that an earlier one has used.
              const own = document.createElement("div");
              host?.replaceChildren(own);
              // The host comes after the spread so that it cannot be overridden by the input.
              // Nothing waits for the result.
              void openSettings(dialog, { ...input, host: own });
            }}
          >
            {title}
          </TolvoButton>
        )}
      </For>
      <div ref={host} />
    </div>
  );
};

export default { title: "Settings", component: Settings } satisfies Section;
