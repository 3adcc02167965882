/*
 * Mounts the app's contexts around a test, with a made-up agent server and desktop in place of
 * real ones. Requests go through the platform's `fetch` to `serverWith`, which looks up an answer
 * by name, keeps the arguments and holds event streams open. `openState` nests the wanted
 * providers inside the router, resolves with what `use` returns there, and hands back the server's
 * controls, the stored items and the means to navigate and close.
 */
import { createMemoryHistory, MemoryRouter, Route } from "@solidjs/router";
import { QueryClient, QueryClientProvider } from "@tanstack/solid-query";
import { type Component, type JSX, type ParentProps, Suspense } from "solid-js";
import { render } from "solid-js/web";
import { onTestFinished, TestRunner } from "vitest";
import type { ServerEvent } from "../../../platform/agent-server/client";
import { LanguageProvider } from "../../foundation/language/context";
import { loadLocaleDict } from "../../foundation/language/dictionaries";
import { PlatformProvider } from "../../foundation/platform/context";
import type { Platform } from "../../foundation/platform/platform";
import { desktopWith } from "../../foundation/testing/under-platform";
import { ServerSDKProvider, ServerSyncProvider } from "../../sync/bundles/contexts";
import { GlobalProvider } from "../../sync/bundles/global";
import { ServerProvider } from "../../sync/connections/context";

/**
 * Keyed by the request's path without "/api/". The arguments join query and body; a result is sent
 * as JSON unless it is a Response already, and a throw becomes status 500.
 */
type Answers = Readonly<
  Record<string, (args: Record<string, unknown>, headers: Headers) => unknown>
>;

/**
 * Answers for calls whose result must be an object or have certain fields; a name found neither
 * here nor in the test's answers gets an empty list.
 */
const emptyServer: Answers = {
  "provider.list": () => ({ all: [], connected: [], default: {} }),
  "path.get": () => ({ state: "", config: "", worktree: "", directory: "", home: "" }),
  "project.current": () => ({ id: "", worktree: "", sandboxes: [] }),
  "session.status": () => ({}),
  "config.get": () => ({}),
  "global.config.get": () => ({}),
};

/**
 * Streams carry bytes, so the event is encoded as a `data:` line first.
 */
const lineOf = (event: ServerEvent) => new TextEncoder().encode(`data:${JSON.stringify(event)}\n`);

/** An agent server inside the page: it answers as told, and tells events when asked to. */
function serverWith(answers: Answers) {
  const calls: { name: string; args: Record<string, unknown> }[] = [];
  const streams = new Set<ReadableStreamDefaultController<Uint8Array>>();

  async function answer(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const { pathname, searchParams } = new URL(String(input));
    // Event requests are handled before the recording below, so `callsOf` doesn't list them.
    if (pathname === "/global/event") {
      const start = (stream: ReadableStreamDefaultController<Uint8Array>) => {
        streams.add(stream);
        // The greeting goes out as soon as the stream starts, ahead of what `emit` sends.
        stream.enqueue(lineOf({ payload: { type: "server.connected", properties: {} } }));
      };
      // The stream is never closed here, so later events can still be put on it.
      return new Response(new ReadableStream({ start }));
    }
    const name = pathname.replace("/api/", "");
    // Where query and body share a name, the body wins.
    const args = { ...Object.fromEntries(searchParams), ...JSON.parse(String(init?.body ?? "{}")) };
    // Recorded before it is answered, so a call that fails is counted too.
    calls.push({ name, args });
    try {
      // The test's answers come last and so replace the defaults of the same name.
      const result = await { ...emptyServer, ...answers }[name]?.(args, new Headers(init?.headers));
      return result instanceof Response ? result : Response.json(result ?? []);
    } catch (error) {
      return Response.json({ data: { message: String(error) } }, { status: 500 });
    }
  }

  return {
    answer,
    callsOf: (name: string) => calls.filter((call) => call.name === name).map(({ args }) => args),
    emit(event: ServerEvent) {
      // An event reaches only the streams open by now; with none it is lost, so wait for
      // `connected` first.
      for (const stream of streams) stream.enqueue(lineOf(event));
    },
    connected: () => streams.size > 0,
  };
}

interface StateInput<State> {
  /** Contexts to mount, the outermost first. */
  readonly providers: readonly Component<ParentProps>[];
  /** What the test works with, taken where a screen would take it. */
  readonly use: () => State;
  /**
   * Added to the empty server's answers, or put in place of them, name by name.
   */
  readonly answers?: Answers;
  /**
   * The route the window starts at, "/" when left out.
   */
  readonly path?: string;
  /** What the desktop's stores hold, by store name and key. */
  readonly items?: Record<string, string>;
  /**
   * Laid over the test desktop last, so it can even replace `fetch` and cut off the server above.
   */
  readonly platform?: Partial<Platform>;
  /** Where providers that draw something do so; in the page, where they need a layout. It goes with the test. */
  readonly host?: HTMLElement;
}

/** A window's contexts without its screens, until the test ends. */
export async function openState<State>(input: StateInput<State>) {
  // The default host isn't attached to the page, so what is drawn there has no layout.
  const { items = {}, path = "/", host = document.createElement("div") } = input;
  const server = serverWith(input.answers ?? {});
  const platform: Platform = {
    ...desktopWith(items),
    fetch: server.answer,
    secrets: { get: async () => null, set: async () => {}, delete: async () => {} },
    ...input.platform,
  };
  const history = createMemoryHistory();
  // Set before the router mounts, so that the first render is already at this path.
  history.set({ value: path });
  // [A, B] gives A around B around the screen. The screen is a function so that it is created
  // inside the innermost provider, where its contexts can be found.
  const nest = ([Provider, ...inner]: typeof input.providers, screen: () => JSX.Element) =>
    Provider ? <Provider>{nest(inner, screen)}</Provider> : screen();

  await loadLocaleDict("fr");
  let close = () => {};
  // Resolves when `Screen` first runs. A provider that holds back its children until it is ready
  // delays this too.
  const state = await new Promise<State>((resolve) => {
    const Screen = () => {
      // Called inside the router's root, so `use` may read the location as well as the contexts.
      resolve(input.use());
      return null;
    };
    // The routes have a Suspense of their own, beside `Screen`, so a route that waits doesn't hide
    // it.
    const Root = (props: ParentProps) => (
      <ServerSDKProvider>
        <ServerSyncProvider>
          {nest(input.providers, () => (
            <>
              <Screen />
              <Suspense>{props.children}</Suspense>
            </>
          ))}
        </ServerSyncProvider>
      </ServerSDKProvider>
    );
    close = render(
      () => (
        <PlatformProvider value={platform}>
          <LanguageProvider locale="fr">
            <QueryClientProvider client={new QueryClient()}>
              <ServerProvider
                defaultServer="sidecar"
                servers={[
                  { type: "sidecar", variant: "base", http: { url: "http://server.test" } },
                ]}
              >
                <GlobalProvider>
                  <MemoryRouter history={history} root={Root}>
                    <Route path={["/", "/new-session", "/:dir/session/:id?"]} />
                  </MemoryRouter>
                </GlobalProvider>
              </ServerProvider>
            </QueryClientProvider>
          </LanguageProvider>
        </PlatformProvider>
      ),
      host,
    );
  });
  // Disposing comes first, so that clean-ups still find the host where it was.
  const end = () => {
    close();
    host.remove();
  };
  // The gallery and the benchmarks show screens in the same way, without a test around them.
  if (TestRunner.getCurrentTest()) onTestFinished(end);
  // `items` is the object the desktop was given, and `go` moves the router without a link.
  return { state, items, ...server, go: (value: string) => history.set({ value }), close };
}
