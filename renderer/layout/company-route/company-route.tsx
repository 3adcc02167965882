/*
 * Decodes the address's segment into a path, obtains the company's folder, and only then mounts
 * the providers and the routed screen. A company that the window already has open passes straight
 * through; otherwise resolveCompanyRoute checks that it exists, may start its database, and goes
 * to the start page when there is no such company. Waiting and failure have screens of their own,
 * and the retry button runs the same resolution again.
 */
import { useNavigate, useParams } from "@solidjs/router";
import {
  createResource,
  Match,
  onCleanup,
  type ParentProps,
  Show,
  Suspense,
  Switch,
} from "solid-js";
import { decode64 } from "../../foundation/base64";
import { usePlatform } from "../../foundation/platform/context";
import { listen } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import { showToast } from "../../kit/toast/toast";
import { DataProvider } from "../../message/data";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { LocalProvider } from "../../state/models/local";
import { SuggestionsProvider, TolvoFiscalSuggestions } from "../../state/suggestions/context";
import { SDKProvider, useSync } from "../../sync/bundles/contexts";
import { TolvoFullscreenLoadingState } from "../loading-state/loading-state";
import { useShell } from "../shell";
import { ClosedBooks } from "./closed-books";
import { resolveCompanyRoute } from "./resolve";

/** The workspace of one company: its folder, its database, and what its screens share. */
export default function CompanyRouteLayout(props: ParentProps) {
  const params = useParams<{ dir: string }>();
  const navigate = useNavigate();
  const platform = usePlatform();
  const { scope } = useShell();

  /** The window has chosen the company, and sees to its database itself. */
  function isOpen(path: string): boolean {
    const siren = getSirenFromWorktree(path);
    // A path equal to its own siren is a bare number, not a folder, so it must go through
    // resolveCompanyRoute, which looks up the working folder. Only an explicit false from dbReady
    // counts as closed.
    return siren !== path && siren === scope.active() && platform.dbReady() !== false;
  }

  onCleanup(
    listen("tolvo-toast", (toast) => {
      if (toast?.title) showToast(toast);
    }),
  );

  return (
    <Show when={params.dir} keyed>
      {(segment) => {
        // The keyed Show rebuilds all of this for another segment, so a plain constant is enough
        // here.
        const path = decode64(segment) ?? "";
        // Solid doesn't track what a fetcher reads: a later change of the active company or of the
        // database won't run this again, only a new segment or a refetch will.
        const [folder, { refetch }] = createResource(() =>
          isOpen(path)
            ? path
            : resolveCompanyRoute(path, platform, () => navigate("/", { replace: true })),
        );
        // The error case must stay first, because reading folder() after a failure throws. An
        // undefined folder matches neither case, so the loading screen stays until the address has
        // changed.
        return (
          <Switch fallback={<TolvoFullscreenLoadingState label="Chargement de la base..." />}>
            <Match when={folder.error}>
              {(error) => (
                <PlaceState
                  state="failed"
                  title="Impossible de charger la société"
                  message={messageOf(error())}
                >
                  <TolvoButton variant="secondary" onClick={() => void refetch()}>
                    Réessayer
                  </TolvoButton>
                </PlaceState>
              )}
            </Match>
            <Match when={folder()} keyed>
              {(directory) => (
                <SDKProvider directory={directory}>
                  <CompanyData directory={directory} segment={segment}>
                    <SuggestionsProvider>
                      <TolvoFiscalSuggestions />
                      <LocalProvider>
                        <ClosedBooks />
                        <Suspense fallback={<div class="route-loading" />}>
                          {props.children}
                        </Suspense>
                      </LocalProvider>
                    </SuggestionsProvider>
                  </CompanyData>
                </SDKProvider>
              )}
            </Match>
          </Switch>
        );
      }}
    </Show>
  );
}

function CompanyData(props: ParentProps<{ directory: string; segment: string }>) {
  const sync = useSync();
  const navigate = useNavigate();
  // Sessions open under the segment as the address spells it, so the keyed Show above isn't
  // rebuilt on the way.
  return (
    <DataProvider
      data={sync.data}
      directory={props.directory}
      onNavigateToSession={(id: string) => navigate(`/${props.segment}/session/${id}`)}
    >
      {props.children}
    </DataProvider>
  );
}

/**
 * An error whose message is empty gets the general sentence too, because || passes over empty
 * text.
 */
const messageOf = (error: unknown) =>
  (error instanceof Error ? error.message : String(error ?? "")) ||
  "Le démarrage de la base a échoué.";
