/*
 * Builds the table that maps each operation name to a function that can be called with unchecked
 * arguments. The operations defined here pair a schema with a `run` function, and `checkedFirst`
 * joins the two, so that `run` sees only parsed arguments. Most of them pass the work on to one of
 * the services, with the folder of the request where they need one. Those of the agent and of the
 * providers come ready-made from their services and are merged in at the end. Changes to the
 * configuration are also published as events, so that open pages learn of them.
 */
import { z } from "zod";
import type { AgentOperation } from "./agent";
import { bookChanges } from "./agent/book-changes";
import { changedFiles } from "./agent/changed-files";
import type { AnswerOf, ArgsOf, OperationName } from "./client/operations";
import { configSchema } from "./config-schema";
import { findFiles, listFolder, readContents } from "./files";
import { type Operation, type OperationRequest, Page } from "./operation";
import type { ProviderOperation } from "./providers";
import { RequestError } from "./request-error";
import type { Services } from "./services";
import { accountingServer } from "./tool-servers/pool";
import { version } from "./version";
import { branchOf } from "./workspaces/branch";
import { readingPlace } from "./workspaces/reading-place";

/**
 * What remains after the agent's and the providers' names. The table below is typed over it, so a
 * name without an entry does not compile.
 */
type OwnOperation = Exclude<OperationName, AgentOperation | ProviderOperation>;

/**
 * Ties the schema and the answer of an entry to its name. A `Page` is returned where the answer
 * has a cursor for the next call.
 */
interface Entry<Name extends OperationName> {
  readonly args: z.ZodType<ArgsOf<Name>>;
  run(
    args: ArgsOf<Name>,
    request: OperationRequest,
  ): AnswerOf<Name> | Page<AnswerOf<Name>> | Promise<AnswerOf<Name>>;
}

/**
 * Unknown keys are dropped rather than refused, so extra arguments do no harm here.
 */
const none = z.object({});
const session = z.object({ sessionID: z.string() });
const named = z.object({ name: z.string() });
const metadata = z.record(z.string(), z.unknown()).optional();

/** Every operation of the client library, by its name. */
export function createOperations(services: Services): Record<OperationName, Operation> {
  const { homes, projects, workspaces, conversations, configuration, toolServers } = services;
  const { publish } = services.events;
  // Resolves a path against the request's folder and the root of its company, as the folder may be
  // a workspace. Both file operations below read through it.
  const placeOf = (directory: string, path: string) =>
    readingPlace(directory, projects.root(directory), path);

  const own: { readonly [Name in OwnOperation]: Entry<Name> } = {
    "global.health": { args: none, run: () => ({ healthy: true, version }) },
    "global.config.get": { args: none, run: () => configuration.withoutKeys() },
    "global.config.update": {
      args: z.object({ config: configSchema }),
      // The event names no directory, since the configuration is shared by all folders.
      run({ config }) {
        configuration.update(config);
        // Other windows list the same providers.
        publish({ payload: { type: "global.disposed", properties: {} } });
        return null;
      },
    },
    "global.dispose": {
      args: none,
      // Reloads first and publishes last, so that pages which read again on the event find the new
      // state.
      run() {
        configuration.reload();
        toolServers.renew();
        publish({ payload: { type: "global.disposed", properties: {} } });
        return null;
      },
    },
    "instance.dispose": {
      args: none,
      // The same for a single folder: its tool servers alone are renewed, and the event carries
      // its name.
      run(_args, request) {
        const directory = folder(request);
        configuration.reload();
        toolServers.renew(directory);
        publish({ directory, payload: { type: "server.instance.disposed", properties: {} } });
        return null;
      },
    },
    "path.get": {
      args: none,
      // One of the few operations that use a folder but work without one: the home folder then
      // stands in.
      run: (_args, { directory = homes.home }) => ({
        state: homes.state,
        config: homes.config,
        worktree: directory,
        directory,
        home: homes.home,
      }),
    },
    "config.get": { args: none, run: () => configuration.withoutKeys() },
    "app.agents": {
      args: none,
      // Prompt and tool list are taken out, so pages get only the remaining fields of an agent.
      run: () =>
        configuration.agents().map(({ prompt: _prompt, tools: _tools, ...agent }) => agent),
    },
    "command.list": { args: none, run: () => [] },
    "vcs.get": {
      args: none,
      run(_args, request) {
        const branch = branchOf(folder(request));
        return branch === undefined ? null : { branch };
      },
    },

    "project.list": { args: none, run: () => projects.list() },
    "project.current": {
      args: none,
      run: (_args, request) => projects.current(folder(request)),
    },
    "project.update": {
      args: z.object({
        projectID: z.string(),
        name: z.string().optional(),
        icon: z.object({ color: z.string().optional() }).optional(),
      }),
      // The id only selects the project; name and icon alone are handed on as the change.
      run: ({ projectID, ...change }) => projects.update(projectID, change),
    },
    "project.initGit": { args: none, run: () => notOffered() },

    "session.list": {
      args: z.object({
        roots: z.boolean().optional(),
        archived: z.boolean().optional(),
        limit: z.int().positive().optional(),
      }),
      // The folder is put in last and comes from the request, not from the arguments.
      run: (filter, request) => conversations.list({ ...filter, directory: folder(request) }),
    },
    "session.get": { args: session, run: ({ sessionID }) => conversations.existing(sessionID) },
    "session.status": {
      args: none,
      run: (_args, request) => services.statuses.of(folder(request)),
    },
    "session.create": {
      args: z.object({
        model: z
          .object({ id: z.string(), providerID: z.string(), variant: z.string().optional() })
          .optional(),
        metadata,
      }),
      run({ metadata }, request) {
        const directory = folder(request);
        projects.current(directory);
        // Without metadata the key is left out altogether instead of being passed as undefined.
        return conversations.createSession({ directory, ...(metadata && { metadata }) });
      },
    },
    "session.update": {
      args: session.extend({
        title: z.string().optional(),
        metadata,
        time: z.object({ archived: z.number() }).optional(),
      }),
      // `time` is flattened into the change: `{ title: "A", time: { archived: 5 } }` is handed on
      // as `{ title: "A", archived: 5 }`. An `archived` of 0 is falsy and so passes even while the
      // agent is at work.
      run({ sessionID, time, ...change }) {
        // It would go on where nobody looks, and wait there for answers.
        if (time?.archived && services.statuses.isAtWork(sessionID)) {
          throw new RequestError("BusyError", "L’agent y travaille encore. Arrêtez-le d’abord.");
        }
        return conversations.arrangeSession(sessionID, { ...change, ...time });
      },
    },
    "session.delete": {
      args: session,
      // Every session of the family is aborted, and the aborts awaited, before the deletion, so
      // that no run is still being stopped when its conversation goes. If one abort fails, nothing
      // is deleted.
      async run({ sessionID }): Promise<true> {
        const family = conversations.family(sessionID);
        await Promise.all(family.map(({ id }) => services.agent.abort(id)));
        conversations.deleteSession(sessionID);
        return true;
      },
    },
    "session.messages": {
      args: session.extend({
        limit: z.int().positive().optional(),
        before: z.string().regex(/^\d+$/).optional(),
      }),
      // The cursor travels as text and is a number inside: "120" becomes 120 for the query, and
      // the next one goes back as text in the `Page`. The schema lets only digits through, so
      // `Number` cannot give NaN.
      run({ sessionID, limit, before }) {
        conversations.existing(sessionID);
        const { messages, next } = conversations.page(
          sessionID,
          limit,
          before === undefined ? undefined : Number(before),
        );
        return new Page(messages, next?.toString());
      },
    },
    "session.diff": {
      args: session,
      // Covers this one session, while `session.changes` below goes through its whole family.
      run: ({ sessionID }) => changedFiles(conversations.messages(sessionID)),
    },
    "session.changes": {
      args: session,
      run: ({ sessionID }) =>
        conversations
          .family(sessionID)
          .flatMap(({ id }) => bookChanges(conversations.messages(id))),
    },
    "session.todo": { args: session, run: ({ sessionID }) => conversations.todos(sessionID) },

    "mcp.status": { args: none, run: (_args, request) => toolServers.status(folder(request)) },
    "mcp.connect": {
      args: named,
      async run({ name }, request) {
        await connectToolServer(services, folder(request), name);
        return null;
      },
    },
    "mcp.disconnect": {
      args: named,
      // For the accounting server, disconnecting also gives up the accounting connection and ends
      // the folder's watch. The latter is awaited, so a caller that deletes the folder after the
      // answer does not meet a watch still running.
      async run({ name }, request) {
        const directory = folder(request);
        toolServers.slot(directory, name).disconnect();
        if (name === accountingServer) {
          services.accounting.giveUp(directory);
          await services.folders?.leave(directory);
        }
        return null;
      },
    },
    "mcp.auth.authenticate": { args: named, run: () => notOffered() },

    "file.read": {
      args: z.object({ path: z.string() }),
      run({ path }, request) {
        const place = placeOf(folder(request), path);
        return readContents(place.directory, place.path);
      },
    },
    "file.list": {
      args: z.object({ path: z.string() }),
      run({ path }, request) {
        const place = placeOf(folder(request), path);
        return listFolder(place.directory, place.path);
      },
    },
    "file.status": { args: none, run: (_args, request) => workspaces.changes(folder(request)) },
    "find.files": {
      args: z.object({ query: z.string(), dirs: z.enum(["true", "false"]).optional() }),
      // The set holds one folder when the request comes from the root itself, so that nothing is
      // searched twice. Folders are left out only for an explicit "false"; an absent `dirs` counts
      // as "true".
      run({ query, dirs }, request) {
        const directory = folder(request);
        const folders = new Set([directory, projects.root(directory)]);
        return findFiles(folders, query, dirs !== "false");
      },
    },
    "worktree.list": { args: none, run: (_args, request) => workspaces.list(folder(request)) },
    "worktree.create": { args: none, run: (_args, request) => workspaces.create(folder(request)) },
    "worktree.remove": {
      args: z.object({ worktreeRemoveInput: z.object({ directory: z.string() }) }),
      run: ({ worktreeRemoveInput }, request) =>
        workspaces.remove(folder(request), worktreeRemoveInput.directory),
    },
    "worktree.reset": {
      args: z.object({ worktreeResetInput: z.object({ directory: z.string() }) }),
      run: ({ worktreeResetInput }, request) =>
        workspaces.reset(folder(request), worktreeResetInput.directory),
    },
  };

  // From here on, the arguments of each own operation are parsed before its `run` is called.
  const checked = Object.entries(own).map(([name, entry]) => [name, checkedFirst(name, entry)]);
  return {
    ...services.agent.operations,
    ...services.providers.operations,
    ...(Object.fromEntries(checked) as Record<OwnOperation, Operation>),
  };
}

/** At the latest after ten seconds: a start that takes longer goes on by itself. */
export async function connectToolServer(
  { accounting, toolServers }: Pick<Services, "accounting" | "toolServers">,
  directory: string,
  name: string,
): Promise<void> {
  // The accounting server is connected through its own service, any other through its slot.
  const slot = toolServers.slot(directory, name);
  const connecting = name === accountingServer ? accounting.connect(directory) : slot.connect();
  try {
    // The race cancels nothing: after 9.5 seconds the caller gets the error while the connection
    // attempt continues. A later failure of it is still handled by the race and does not surface
    // as an unhandled rejection. An attempt that fails sooner ends in the same error, without its
    // cause.
    await Promise.race([connecting, rejection(AbortSignal.timeout(9500))]);
  } catch {
    throw new RequestError(
      "MCPFailed",
      `Le serveur d’outils «\u00a0${name}\u00a0» ne répond pas.`,
      { name },
    );
  }
}

/**
 * Never resolves, so in a race it can only set a limit. The signal must not have aborted yet, as
 * the event would not come again.
 */
function rejection(signal: AbortSignal): Promise<never> {
  return new Promise((_resolve, reject) => {
    signal.addEventListener("abort", () => reject(signal.reason), { once: true });
  });
}

/**
 * Hands `run` the parsed data, not the raw arguments. On failure the message names the fields but
 * not their values: `worktree.remove` with an empty `worktreeRemoveInput` reports
 * `worktreeRemoveInput.directory`.
 */
function checkedFirst(
  name: string,
  { args, run }: { args: z.ZodType; run(args: unknown, request: OperationRequest): unknown },
): Operation {
  return (request) => {
    const result = args.safeParse(request.args);
    if (result.success) return run(result.data, request);
    const fields = result.error.issues.map(({ path }) => path.join(".")).join(", ");
    throw new RequestError("BadRequestError", `Demande incorrecte\u00a0: ${name} (${fields}).`);
  };
}

/**
 * Refuses a request without a folder, for operations that cannot do without one. Only undefined is
 * refused; the path itself is not examined here.
 */
export function folder({ directory }: Pick<OperationRequest, "directory">): string {
  if (directory !== undefined) return directory;
  throw new RequestError("BadRequestError", "Cette demande doit nommer un dossier de travail.");
}

/**
 * Returning `never` lets it stand in for an operation with any type of answer.
 */
function notOffered(): never {
  throw new RequestError("BadRequestError", "Cette fonction n’est pas encore disponible.");
}
