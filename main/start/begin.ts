import { join } from "node:path";
import type { Shell } from "../../platform/shell/shell";
import type { Application } from "../application";
import { releaseChannel } from "../build-settings";
import { initLogger, log } from "../logs/logger";
import { settingsStores } from "../settings/stores";
import { recordErrorEvent, startUsage } from "../usage/usage";
import { DeepLinks, linksAmong } from "./deep-links";
import { identityOf, keepGivenPaths, prepareOnboardingTest } from "./identity";

/** A start that has become the only one. */
export interface Start {
  readonly application: Application;
  readonly links: DeepLinks;
  /** Everything lies in a new, empty folder. */
  readonly onboardingTest: boolean;
}

/**
 * What has to be done before the browser can start, and no more: the rest of the program is loaded meanwhile.
 * Undefined where another start runs already.
 */
export async function beginStart(shell: Shell): Promise<Start | undefined> {
  const { app } = shell;
  const onboardingTest = process.env.FERROLIN_TEST_ONBOARDING === "1";
  const application = identify(shell, onboardingTest);
  startLog(application.userData);
  startUsage(application);
  log.info("app starting", { version: app.version, packaged: app.packaged, onboardingTest });

  const links = new DeepLinks(() => shell.windows.all()[0]);
  if (await isOnlyInstance(shell, links)) return { application, links, onboardingTest };
  const { keepTry } = await import("../updates/versions");
  await keepTry(app.version);
  return undefined;
}

/** A later start hands its links over to the running application, which then shows itself. */
function isOnlyInstance({ app, windows }: Shell, links: DeepLinks): Promise<boolean> {
  links.queueDeepLinks(linksAmong(process.argv));
  app.onOpenUrl((url) => {
    log.info("deep link received via open-url", { url });
    links.queueDeepLinks([url]);
  });
  // Whoever reaches it may do all that the pages may.
  if (process.env.TOLVO_DEBUGGING_PORT && !app.packaged) {
    app.appendSwitch("remote-debugging-port", process.env.TOLVO_DEBUGGING_PORT);
  }
  return app.lock((args) => {
    const urls = linksAmong(args);
    if (urls.length > 0) log.info("deep link received via second-instance", { urls });
    links.queueDeepLinks(urls);
    void windows.all()[0]?.show();
  });
}

function identify(shell: Shell, onboardingTest: boolean): Application {
  const { app } = shell;
  const { name, id } = identityOf(releaseChannel, app.packaged);
  const folders = onboardingTest
    ? prepareOnboardingTest()
    : { userData: join(app.folders.appData, id) };
  app.identify({ name, id, ...folders });
  const { userData } = folders;
  keepGivenPaths();
  process.chdir(userData);
  return { shell, name, channel: releaseChannel, userData, stores: settingsStores(userData) };
}

/** One failed service must not take the others, and the user's work, with it. */
function startLog(userData: string): void {
  initLogger(userData);
  const report = (text: string) => (error: unknown) => {
    log.error(text, { error });
    recordErrorEvent("main_error", error, "main");
  };
  process.on("uncaughtException", report("uncaught exception"));
  process.on("unhandledRejection", report("unhandled rejection"));
}
