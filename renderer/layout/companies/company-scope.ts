import { useIsRouting } from "@solidjs/router";
import { batch, createSignal, onCleanup, onMount } from "solid-js";
import { tellFailure } from "../../forms/failure";
import { decode64 } from "../../foundation/base64";
import { usePlatform } from "../../foundation/platform/context";
import { announce, type CompanyScopeDetail, listen } from "../../foundation/window-events";
import { useLayout } from "../../state/layout/context";
import { errorMessage } from "../../sync/requests/server-error";
import type { ProjectNavigation } from "../navigation/open-project";
import type { Place } from "../navigation/place";
import { firstCompany } from "./first-company";

/** The company that the window works on: chosen once at its start, then switched by the user. */
export function createCompanyScope({ params }: Place, navigation: ProjectNavigation) {
  const platform = usePlatform();
  const layout = useLayout();
  const isRouting = useIsRouting();
  /** Unset until the window has chosen; null when there is no company. */
  const [active, setActive] = createSignal<string | null>();
  const [resolved, setResolved] = createSignal(false);
  const [switching, setSwitching] = createSignal(false);
  /** Why nobody can tell which companies there are. */
  const [failure, setFailure] = createSignal<string>();

  let started = Promise.resolve();

  const workingDir = (siren: string) => platform.getCompanyWorkingDir(siren).catch(() => undefined);

  async function resolveAtStart() {
    const companies = await platform.listCompanies().catch((error: unknown) => {
      setFailure(errorMessage(error, "Erreur inconnue"));
      return [];
    });
    const last = await platform.getLastSessionSiren().catch(() => undefined);
    const first = firstCompany(companies, decode64(params.dir), last || undefined);
    if (first) {
      // The splash has begun on the company used last, where there is one.
      void platform.ensureDatabase(first.siren).catch(() => {});
      const folder = await workingDir(first.siren);
      if (folder) layout.projects.open(folder);
      if (folder && !first.isRouted) await navigation.navigateToProject(folder);
    } else if (params.dir) {
      navigation.navigateWithSidebarReset("/");
    }
    batch(() => {
      setActive(first?.siren ?? (failure() ? undefined : null));
      setResolved(true);
    });
  }

  function commitCompanyScope(detail: CompanyScopeDetail) {
    settle(detail.siren);
    announce("tolvo-company-scope-changed", detail);
  }

  function settle(siren: string | null | undefined) {
    batch(() => {
      setActive(siren);
      setResolved(true);
      setSwitching(false);
    });
  }

  /** Arrives where the company was left, unless told where to go. */
  async function switchToCompany(siren: string, arrive?: () => void): Promise<void> {
    const isEarly = !resolved();
    await started;
    // The start page asks for the last company, which the window was opening already.
    if (switching() || failure() || (isEarly && active() === siren)) return;
    const previous = active();
    if (resolved() && previous === siren && platform.dbReady() !== false) {
      // Going back as far as the start page must not end there: it has nothing to choose from.
      const folder = params.dir || isRouting() ? undefined : await workingDir(siren);
      if (folder) await navigation.navigateToProject(folder);
      return;
    }
    setSwitching(true);
    const folder = workingDir(siren);
    let entered: Promise<void> | undefined;
    const enterOnce = () => (entered ??= enter(siren, folder, arrive));
    try {
      // The first screen is drawn while the tools come to the company's books, and waits for them.
      await platform.bootDatabase(siren, () => void enterOnce().catch(() => {}));
      await enterOnce();
    } catch (error) {
      await entered?.catch(() => {});
      const hasMovedOn = entered && (switching() || active() !== siren);
      if (!hasMovedOn) await goBack(previous, siren, entered !== undefined);
      tellFailure(errorMessage(error, "Erreur inconnue"), "Impossible de charger la société");
    }
  }

  async function enter(
    siren: string,
    found: Promise<string | undefined>,
    arrive?: () => void,
  ): Promise<void> {
    const folder = await found;
    if (folder) layout.projects.open(folder);
    commitCompanyScope({ mode: "company", siren });
    if (arrive) arrive();
    else if (folder) await navigation.navigateToProject(folder);
  }

  /** The window stays with the former company, whose database the attempt has stopped. */
  async function goBack(previous: string | null | undefined, failed: string, hasLeft: boolean) {
    setSwitching(true);
    if (previous && previous !== failed) {
      await platform.bootDatabase(previous).catch(() => {});
      if (hasLeft) return enter(previous, workingDir(previous));
    }
    settle(previous);
    if (hasLeft && !previous) navigation.navigateWithSidebarReset("/");
  }

  function startAgain() {
    batch(() => {
      setFailure(undefined);
      setResolved(false);
    });
    started = resolveAtStart();
    announce("companies-changed");
  }

  onMount(() => {
    started = resolveAtStart();
  });
  onCleanup(
    listen("tolvo-work-session-switch", (detail) => {
      if (detail?.mode === "company" && detail.siren) void switchToCompany(detail.siren);
    }),
  );

  return {
    active,
    resolved,
    switching,
    isLoading: () => !resolved() || switching(),
    failure,
    startAgain,
    switchToCompany,
    /** There is no company any more. */
    leave: () => setActive(null),
  };
}

export type CompanyScope = ReturnType<typeof createCompanyScope>;
