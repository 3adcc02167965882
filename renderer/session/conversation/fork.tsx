/*
 * Lets the user pick an earlier message of theirs from a searchable list and go on from it in a
 * new session. The server makes the fork; the message and its line comments are read from the
 * session on screen, put into the draft of the new one, and only then does the page move there.
 */
import { useNavigate } from "@solidjs/router";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogMenu } from "../../kit/dialog/tolvo-dialog";
import { List } from "../../kit/list/list";
import { useComments } from "../../state/comments/context";
import { usePrompt } from "../../state/prompt/context";
import { useSDK } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import type { ShownSession } from "../shown-session";
import { besideLines, useWrittenMessages } from "./written";
import "./fork.css";

/**
 * The cut is for the list alone: a search finds nothing beyond it, while fork reads the whole
 * message again by its id.
 */
const LONGEST_LINE = 200;

/** Gives the way to a second conversation that knows all that was said before one of the messages. */
export function useFork(shown: ShownSession, focusPrompt: () => void) {
  const dialog = useDialog();
  return () => {
    // The dialog gives the focus back to where one goes on writing.
    focusPrompt();
    dialog.show(() => <DialogFork shown={shown} />);
  };
}

function DialogFork(props: { shown: ShownSession }) {
  const { client } = useSDK();
  const { t } = useLanguage();
  const dialog = useDialog();
  const prompt = usePrompt();
  const lineComments = useComments();
  const navigate = useNavigate();
  const { lineOf, promptOf, commentsOf } = useWrittenMessages();
  // Newest first. The reversal works on the fresh array that map returns, so the session's own
  // list keeps its order.
  const messages = () =>
    props.shown
      .visibleUserMessages()
      .filter(props.shown.isWritten)
      .map(({ id, sessionID }) => ({ id, sessionID, text: lineOf(id).slice(0, LONGEST_LINE) }))
      .reverse();

  async function fork(message: ReturnType<typeof messages>[number] | undefined) {
    if (!message) return;
    const { id: messageID, sessionID } = message;
    const dir = props.shown.dir();
    // Both are read before the first await, so they are what the message held when it was picked.
    const written = promptOf(messageID);
    const comments = commentsOf(messageID);
    dialog.close();
    try {
      const { data } = await client.session.fork({ sessionID, messageID });
      const place = { dir, id: data.id };
      // A field takes nothing before its draft was read.
      await Promise.all([prompt.at(place).ready.promise, lineComments.at(place).ready.promise]);
      // The page still stands at the old session here, so the place is given with each write.
      prompt.set(written, undefined, place);
      prompt.at(place).context.replaceComments(comments);
      // Comments without a selection go into the prompt only, as besideLines drops them.
      lineComments.at(place).replace(besideLines(comments));
      navigate(`/${dir}/session/${data.id}`);
    } catch (error) {
      // The dialog is closed by now and the page hasn't moved, so the user is told where they
      // were.
      tellFailure(formatServerError(error, t), t("common.requestFailed"));
    }
  }

  return (
    <TolvoDialog variant="picker" label={t("command.session.fork")}>
      <TolvoDialogMenu>
        <List
          items={messages()}
          key={({ id }) => id}
          filterKeys={["text"]}
          search={{ placeholder: t("command.session.fork"), autofocus: true, hideIcon: true }}
          emptyMessage={t("dialog.fork.empty")}
          onSelect={fork}
        >
          {({ text }) => <span class="fork-message">{text}</span>}
        </List>
      </TolvoDialogMenu>
      <p class="fork-books">{t("dialog.fork.books")}</p>
    </TolvoDialog>
  );
}
