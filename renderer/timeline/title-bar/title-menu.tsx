/*
 * Offers renaming, archiving and deleting behind one button. Renaming is only reported to the
 * owner, which swaps the title for an editor. Archiving starts at once, while deleting first asks
 * in a dialog; both then run through the same wrapper, which turns a failure into a notice.
 */
import type { Session } from "../../../platform/agent-server/client";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { TolvoConfirmation } from "../../kit/dialog/confirmation";
import { useDialog } from "../../kit/dialog/stack";
import { DropdownMenu } from "../../kit/menu/menus";
import { createSessionRemoval } from "../../state/sessions/removal";
import { useServerSync } from "../../sync/bundles/contexts";
import { errorMessage } from "../../sync/requests/server-error";

interface TitleMenuProps {
  session: Session;
  /**
   * The name as displayed, with its fallback already applied, so the confirmation can name a
   * session that has no title of its own.
   */
  title: string;
  onRename: () => void;
}

/** What can be done with a session as a whole. */
export function TitleMenu(props: TitleMenuProps) {
  const { t } = useLanguage();
  const dialog = useDialog();
  // Built during setup, because the context cannot be reached from a click handler that runs
  // later.
  const removal = createSessionRemoval(useServerSync());

  // Runs one piece of work and reports its failure under the given heading. Callers drop the
  // promise with void, so errors from the work have to be caught here or they would surface as
  // unhandled rejections.
  async function attempt(
    failed: "common.requestFailed" | "session.delete.failed.title",
    work: () => Promise<unknown>,
  ) {
    try {
      // The work is called inside the try, so an error thrown before it returns a promise is
      // caught as well as a later rejection.
      await work();
    } catch (error) {
      const description = errorMessage(error, t("common.requestFailed"), t);
      tellFailure(description, t(failed));
    }
  }

  function remove() {
    // Read when the dialog is confirmed, not when it is opened, and then held in a constant for
    // the whole removal.
    const { session } = props;
    void attempt("session.delete.failed.title", () => removal.remove(session));
  }
  const confirmDeletion = () =>
    dialog.show(() => (
      <TolvoConfirmation
        title={t("session.delete.title")}
        action={t("session.delete.button")}
        onConfirm={remove}
      >
        <p>{t("session.delete.confirm", { name: props.title })}</p>
      </TolvoConfirmation>
    ));

  return (
    <DropdownMenu gutter={4} placement="bottom-end">
      <DropdownMenu.Trigger
        as={TolvoIconButton}
        icon="ellipsis"
        aria-label={t("common.moreOptions")}
      />
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={props.onRename}>{t("common.rename")}</DropdownMenu.Item>
          <DropdownMenu.Item
            onSelect={() =>
              void attempt("common.requestFailed", () => removal.archive(props.session))
            }
          >
            {t("common.archive")}
          </DropdownMenu.Item>
          <DropdownMenu.Separator />
          <DropdownMenu.Item onSelect={confirmDeletion}>{t("common.delete")}</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}
