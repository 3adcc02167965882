import type { Session } from "../../../platform/agent-server/client";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { useDialog } from "../../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogQuestion,
} from "../../kit/dialog/tolvo-dialog";
import { DropdownMenu } from "../../kit/menu/menus";
import { createSessionRemoval } from "../../state/sessions/removal";
import { useServerSync } from "../../sync/bundles/contexts";
import { errorMessage } from "../../sync/requests/server-error";

interface TitleMenuProps {
  session: Session;
  title: string;
  onRename: () => void;
}

/** What can be done with a session as a whole. */
export function TitleMenu(props: TitleMenuProps) {
  const { t } = useLanguage();
  const dialog = useDialog();
  const removal = createSessionRemoval(useServerSync());

  async function attempt(
    failed: "common.requestFailed" | "session.delete.failed.title",
    work: () => Promise<unknown>,
  ) {
    try {
      await work();
    } catch (error) {
      const description = errorMessage(error, t("common.requestFailed"), t);
      tellFailure(description, t(failed));
    }
  }

  async function remove() {
    const { session } = props;
    // At once: a working agent takes a while to stop, and a second press would find nothing to delete.
    dialog.close();
    await attempt("session.delete.failed.title", () => removal.remove(session));
  }

  const confirmDeletion = () =>
    dialog.show(() => (
      <TolvoDialog title={t("session.delete.title")} variant="form" fit>
        <TolvoDialogQuestion>
          <p>{t("session.delete.confirm", { name: props.title })}</p>
        </TolvoDialogQuestion>
        <TolvoDialogActions>
          <TolvoButton variant="ghost" onClick={() => dialog.close()}>
            {t("common.cancel")}
          </TolvoButton>
          <TolvoButton variant="destructive" onClick={() => void remove()}>
            {t("session.delete.button")}
          </TolvoButton>
        </TolvoDialogActions>
      </TolvoDialog>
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
