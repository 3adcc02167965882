/*
 * Keeps the application behind a splash until a first, blocking check of the server has answered,
 * then draws either the children or an error screen. The error screen asks for a background check
 * every second, during which it stays in view. Choosing another server returns to the splash and a
 * blocking check. The mode and the last answer together decide what is drawn.
 */
import { createSignal, For, Match, onCleanup, type ParentProps, Show, Switch } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { Button } from "../../kit/button/button";
import { Splash } from "../../kit/marks/marks";
import { ServerConnection, serverName } from "../../sync/connections/connection";
import { useServer } from "../../sync/connections/context";
import { useCheckServerHealth } from "../../sync/connections/health";
import { type CheckMode, checkConnection } from "./check";
import "./connection-gate.css";

const RETRY_PERIOD = 1_000;
/**
 * Stands in for the server's name while the sentence is translated, so that it can be cut there
 * and the name set in bold. The null characters keep it apart from ordinary text.
 */
const NAME_MARKER = "\0server\0";

/** The page painted the same splash before any code ran. */
function splashShown(): number {
  // Both times count from the start of the page: painted at 200 and read at 1,100 gives 900, and
  // the check holds the splash only 300 ms more. Without a paint entry the full minimum applies.
  const [paint] = performance.getEntriesByName("first-paint");
  return paint ? performance.now() - paint.startTime : 0;
}

/** Lets the application draw once its server answers. */
export function ConnectionGate(props: ParentProps) {
  const server = useServer();
  const checkHealth = useCheckServerHealth();
  const [mode, setMode] = createSignal<CheckMode>("blocking");
  const [healthy, setHealthy] = createSignal<boolean>();
  let latest = 0;

  async function check(shown = 0) {
    // Checks can overlap, so each takes a number, and an answer counts only if no newer check has
    // begun. After a change of server, the old one's late answer is dropped.
    const own = ++latest;
    const answer = await checkConnection(server.current, mode(), checkHealth, shown);
    if (own !== latest) return;
    // Set before the mode: after a change of server `healthy` may still be false from the last
    // one, and leaving the blocking mode first would bring up the error screen for a moment.
    setHealthy(answer);
    setMode("background");
  }
  void check(splashShown());

  const waiting = () => mode() === "blocking" || healthy() === undefined;

  return (
    <Switch>
      <Match when={waiting()}>
        <div data-component="connection-gate">
          <Splash class="connection-gate-splash" />
        </div>
      </Match>
      <Match when={healthy()}>{props.children}</Match>
      <Match when={healthy() === false}>
        <ConnectionError
          onRetry={() => {
            if (mode() === "background") void check();
          }}
          onServerSelected={(key) => {
            // `check` reads the mode and the current server as soon as it is called, so both must
            // be set before it. The blocking mode also takes the error screen away, and its timer
            // with it.
            setMode("blocking");
            server.setActive(key);
            void check();
          }}
        />
      </Match>
    </Switch>
  );
}

/** Says which server can't be reached, goes on trying, and offers the others. */
export function ConnectionError(props: {
  onRetry: () => void;
  onServerSelected: (key: string) => void;
}) {
  const server = useServer();
  const platform = usePlatform();
  const { t } = useLanguage();
  // Gives the text before the name and the text after it, wherever the language puts the name.
  const unreachable = () => t("app.server.unreachable", { server: NAME_MARKER }).split(NAME_MARKER);
  const others = () =>
    server.list.filter((connection) => ServerConnection.key(connection) !== server.key);

  // Runs only while this screen is mounted; once the gate draws something else, the cleanup ends
  // the retries.
  const timer = setInterval(() => props.onRetry(), RETRY_PERIOD);
  onCleanup(() => clearInterval(timer));

  return (
    <main data-component="connection-error">
      <Splash class="connection-error-splash" />
      <p role="alert">
        {unreachable()[0]}
        <strong>{server.name || server.key}</strong>
        {unreachable()[1]}
      </p>
      <p data-slot="retrying">{t("app.server.retrying")}</p>
      <Show when={server.current?.type === "sidecar"}>
        <Button size="large" onClick={() => void platform.restart()}>
          {t("error.page.action.restart")}
        </Button>
      </Show>
      <Show when={others().length > 0}>
        <section>
          <h2>{t("app.server.otherServers")}</h2>
          <ul>
            <For each={others()}>
              {(connection) => (
                <li>
                  <Button
                    variant="ghost"
                    size="large"
                    onClick={() => props.onServerSelected(ServerConnection.key(connection))}
                  >
                    <span>{serverName(connection)}</span>
                  </Button>
                </li>
              )}
            </For>
          </ul>
        </section>
      </Show>
    </main>
  );
}
