/*
 * Offers the companies found in another release channel and copies the chosen one into this one. A
 * single signal holds the number of the company under way: it keeps a second import from starting,
 * disables the buttons and picks the row that shows progress. After the copy the caller is told
 * the number, and the dialog stays busy until the caller is done.
 */
import { createSignal, For } from "solid-js";
import type { ChannelImportCandidate } from "../../../bridge/companies";
import { CompanyNumber } from "../../forms/company-search/company-number";
import { tellFailure } from "../../forms/failure";
import { usePlatform } from "../../foundation/platform/context";
import { errorText } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";

type ReleaseChannel = ChannelImportCandidate["sourceChannel"];

/**
 * Any channel other than beta gets the plain name.
 */
export const sourceLabel = (channel: ReleaseChannel) =>
  channel === "beta" ? "Tolvo Beta" : "Tolvo";

/** Copies companies that another release of the application holds. */
export function DialogTolvoChannelImport(props: {
  sourceChannel: ReleaseChannel;
  candidates: readonly ChannelImportCandidate[];
  /**
   * Awaited, so the caller's follow-up work belongs to the import and the buttons stay disabled
   * for as long as it takes.
   */
  onImported: (siren: string) => Promise<void>;
}) {
  const platform = usePlatform();
  const dialog = useDialog();
  // The number of the company being copied, or undefined at rest. A plain flag would disable the
  // buttons just as well, but couldn't tell which row should read "Import...".
  const [importing, setImporting] = createSignal<string>();

  async function bring(siren: string) {
    // The signal is set before the first await, so a second call finds it taken and two copies
    // started here can't overlap.
    if (importing()) return;
    setImporting(siren);
    try {
      const company = await platform.importCompanyFromChannel(props.sourceChannel, siren);
      // A company whose name is empty is announced by its number.
      showToast({
        variant: "success",
        title: "Société importée",
        description: company.name || company.siren,
      });
      // Passes on the number from the company that the platform returned, not the one of the row.
      await props.onImported(company.siren);
    } catch (error) {
      tellFailure(errorText(error), "Import impossible");
    } finally {
      // Runs after success and failure alike. Without it a failed import would leave every button
      // disabled, the closing one included.
      setImporting(undefined);
    }
  }

  return (
    <TolvoDialog
      lang="fr"
      title={`Importer depuis ${sourceLabel(props.sourceChannel)}`}
      description="Une copie indépendante sera créée dans ce canal."
      variant="form"
    >
      <TolvoDialogBody>
        <For
          each={props.candidates}
          fallback={<p class="tolvo-canon-message">Aucune société importable détectée.</p>}
        >
          {({ siren, name }) => (
            <div class="tolvo-canon-fieldrow">
              <div class="tolvo-canon-fieldrow-text">
                <div class="tolvo-canon-fieldrow-label">{name || `Entreprise ${siren}`}</div>
                <CompanyNumber number={siren} class="tolvo-canon-fieldrow-desc home-siren" />
              </div>
              <TolvoButton
                variant="primary"
                size="small"
                disabled={importing() !== undefined}
                onClick={() => void bring(siren)}
              >
                {importing() === siren ? "Import..." : "Importer"}
              </TolvoButton>
            </div>
          )}
        </For>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <TolvoButton
          variant="secondary"
          size="small"
          disabled={importing() !== undefined}
          onClick={() => dialog.close()}
        >
          Fermer
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
