/*
 * Draws the opening page of a new session from the company's SIREN, which is read once from the
 * folder the SDK works in. Without one, a note stands under the heading; with one, figures, piece
 * import and deadlines follow. Figures and deadlines share the same followed day. Imports and
 * deadline actions both pass through send, and each brings its own fallback for when no session
 * comes of it.
 */
import { createSignal, Show } from "solid-js";
import { useMissingModelNotice } from "../../composer/models/missing-model";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import { useShell } from "../../layout/shell";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { useSDK } from "../../sync/bundles/contexts";
import { errorMessage } from "../../sync/requests/server-error";
import { useSessionDesk } from "../desk";
import { FiscalDeadlines } from "./deadlines/deadlines";
import { CompanyFigures } from "./figures";
import { PiecesImport } from "./pieces/pieces-import";
import { followToday } from "./today";
import "./start-view.css";

/** What a company's new session begins with: what is new, what is due, and what to do about it. */
export function TolvoNewSessionView() {
  const { directory } = useSDK();
  const { requests, openDeclarations } = useSessionDesk();
  const { t } = useLanguage();
  const tellMissingModel = useMissingModelNotice();
  const siren = getSirenFromWorktree(directory);
  const today = followToday();
  const [sending, setSending] = createSignal<string>();

  /** One request at a time: each opens a session of its own. */
  async function send(prompt: string, periodId: string | undefined, withoutModel: () => void) {
    // The prompt under way doubles as the lock, and the deadlines get it to show what is being
    // sent.
    if (sending()) return;
    setSending(prompt);
    try {
      // A falsy answer isn't a failure: it runs the caller's fallback, the missing model notice
      // for an import or the declarations for a deadline. A throw goes to the message below
      // instead.
      if (!(await requests.inNewSession(prompt, periodId))) withoutModel();
    } catch (error) {
      tellFailure(errorMessage(error, "Impossible de créer la session", t));
    } finally {
      // Runs after success, fallback and failure alike; otherwise one failed request would block
      // those that follow.
      setSending(undefined);
    }
  }

  return (
    <ScrollView
      data-component="session-start"
      class="tolvo-scroll-fade tolvo-scroll-fade-ends"
      lang="fr"
    >
      <div class="session-column">
        <Identity siren={siren} />
        <Show
          when={siren}
          fallback={<p data-slot="start-note">Tout est à jour. Posez une question.</p>}
        >
          {(company) => (
            <>
              <CompanyFigures today={today()} />
              <PiecesImport
                siren={company()}
                onImport={(prompt) => void send(prompt, undefined, tellMissingModel)}
              />
              <FiscalDeadlines
                today={today()}
                sending={sending()}
                onAction={({ prompt, periodId, formCode }) => {
                  // A return can be prepared by hand, too.
                  void send(prompt, periodId, () => void openDeclarations(periodId, formCode));
                }}
              />
            </>
          )}
        </Show>
      </div>
    </ScrollView>
  );
}

function Identity(props: { siren: string | undefined }) {
  const { companies } = useShell();
  const name = () => companies.list().find(({ siren }) => siren === props.siren)?.name;
  // The lookahead wants another digit after each three, so 552100554 becomes "552 100 554" without
  // a space at its end.
  const siren = () => props.siren?.replace(/(\d{3})(?=\d)/g, "$1 ");
  return (
    <header>
      <h1>{name() || siren() || "Tolvo"}</h1>
      <Show when={name() && siren()}>
        <p>{siren()}</p>
      </Show>
    </header>
  );
}
