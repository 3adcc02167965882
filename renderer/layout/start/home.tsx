/*
 * Decides what a window shows while no company is open in it. On mount it asks for the last
 * company used and opens that one if there is one; otherwise the lists of companies and of import
 * candidates choose between the first-company page and a hint to pick one. Opening is only
 * announced as a window event, and the same channel tells this page to read its companies again.
 */
import { createResource, Match, onCleanup, onMount, Show, Switch } from "solid-js";
import type { ChannelImportCandidate } from "../../../bridge/companies";
import { usePlatform } from "../../foundation/platform/context";
import { announce, listen } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Wordmark } from "../../kit/marks/marks";
import { PlaceState } from "../../kit/place-state/place-state";
import { useShell } from "../shell";
import { DialogTolvoChannelImport, sourceLabel } from "./channel-import";
import { TolvoAsciiBackdrop } from "./hero/backdrop";
import { TolvoAsciiHero } from "./hero/hero";
import { OpenBackup } from "./open-backup";
import "./home.css";

const SOURCE = "prod";

const open = (siren: string) => announce("tolvo-work-session-switch", { mode: "company", siren });

/** The page of a window without a company: the first one is made or brought in here. */
export default function Home() {
  const platform = usePlatform();
  const dialog = useDialog();
  const { companies: registry, scope } = useShell();
  // A failed request ends as an empty list, so the resource holds no error that a later read would
  // throw again.
  const [companies, { refetch }] = createResource(() => platform.listCompanies().catch(() => []));
  const [candidates, { refetch: refetchCandidates }] = createResource<ChannelImportCandidate[]>(
    () => platform.listChannelImportCandidates(SOURCE).catch(() => []),
  );
  onCleanup(listen("companies-changed", () => void refetch()));
  onMount(async () => {
    const last = await platform.getLastSessionSiren().catch(() => undefined);
    if (last) open(last);
  });

  /** The window is on its way to a company. */
  const isOpening = () =>
    scope.isLoading() || companies.latest?.some(({ siren }) => siren === scope.active());
  // Reads latest, which keeps the previous lists during a refetch, so the import button does not
  // vanish while they are read again.
  const available = () =>
    (candidates.latest ?? []).filter(
      ({ siren }) => !companies.latest?.some((company) => company.siren === siren),
    );
  function showImport() {
    // The company imported last; it is the one that opens when the dialog closes, and nothing
    // happens if it is still undefined.
    let imported: string | undefined;
    let isClosed = false;
    function leave() {
      if (!imported) return;
      // Not before: the window leaves this page for the company, and with it the way to the others.
      announce("companies-changed");
      open(imported);
    }
    dialog.show(
      () => (
        <DialogTolvoChannelImport
          sourceChannel={SOURCE}
          candidates={available()}
          onImported={async (siren) => {
            imported = siren;
            // The dialog was closed before the import had ended.
            if (isClosed) return leave();
            // Both lists must be fresh before what remains is counted. With three candidates and
            // one imported, two remain and the dialog stays open for them; at none it closes,
            // which leads to leave().
            await refetch();
            await refetchCandidates();
            if (available().length === 0) dialog.close();
          }}
        />
      ),
      () => {
        // Set before leave(), so that an import still running finds it and leaves by itself once
        // it ends.
        isClosed = true;
        leave();
      },
    );
  }
  const ImportButton = () => (
    <Show when={available().length > 0}>
      <TolvoButton variant="secondary" onClick={showImport}>
        Importer depuis {sourceLabel(SOURCE)}
      </TolvoButton>
    </Show>
  );

  // The first Match that holds wins: a failure hides the lists, and an empty list is tested before
  // isOpening. The waiting message covers what is left, namely a list not yet read or a company
  // about to open.
  return (
    <div data-component="home" lang="fr">
      <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
        <Match when={scope.failure()}>
          <PlaceState
            state="failed"
            title="Impossible de lire la liste des sociétés"
            message={scope.failure()}
          >
            <TolvoButton onClick={scope.startAgain}>Réessayer</TolvoButton>
          </PlaceState>
        </Match>
        <Match when={companies.latest?.length === 0}>
          <TolvoAsciiBackdrop />
          <div class="home-first">
            <TolvoAsciiHero style={{ color: "var(--charte-canon-accent)" }} />
            <div class="home-actions">
              <TolvoButton variant="primary" size="large" onClick={registry.create}>
                <OutlineIcon name="plus" />
                Créer ma première société
              </TolvoButton>
              <OpenBackup onOpened={open} />
              <ImportButton />
            </div>
          </div>
        </Match>
        <Match when={companies.latest && !isOpening()}>
          <div class="home-first">
            <Wordmark class="home-wordmark" />
            <p>Sélectionnez une société dans le panneau de gauche</p>
            <ImportButton />
          </div>
        </Match>
      </Switch>
    </div>
  );
}
