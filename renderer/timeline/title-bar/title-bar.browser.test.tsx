/*
 * Works the title bar of a mounted timeline as a user does, by menu, double click and keyboard,
 * and checks the title on screen and the calls that reached the server. `openTitle` mounts the
 * page and returns readers for the route and the stored title beside what `openSessionPage` gives.
 * Each test brings the server answers it needs, such as one that refuses at first or one that
 * stays pending. Results arrive later than the action that causes them, so most checks wait or
 * poll.
 */
import { useParams } from "@solidjs/router";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { leaveWindow } from "../../kit/testing";
import { useSync } from "../../sync/bundles/contexts";
import { MessageTimeline } from "../message-timeline";
import { createTimelineScroll } from "../scroll/timeline-scroll";
import { madeSession, openSessionPage } from "../testing/session-page";

/**
 * The order matters: the sub-agent's session stands right behind the first one, so going to the
 * mere neighbour after a deletion would show.
 */
const sessions = [
  madeSession(),
  madeSession({ id: "ses_child", parentID: "ses", title: "Lecture (@doc-annotator subagent)" }),
  madeSession({ id: "ses_next", title: "Bilan" }),
];

async function openTitle(
  answers: Parameters<typeof openSessionPage>[0]["answers"],
  shown = sessions,
) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.height = "600px";
  // Both are set when the piece is drawn, because `useParams` and `useSync` need the component
  // tree around them.
  let shownID = () => "";
  let knownTitle = (): string | undefined => undefined;
  const opened = await openSessionPage(
    { host, sessions: shown, ...(answers && { answers }) },
    () => {
      const params = useParams<{ id: string }>();
      const { session } = useSync();
      shownID = () => params.id;
      knownTitle = () => session.get(params.id)?.title;
      return <MessageTimeline userMessages={[]} scroll={createTimelineScroll()} />;
    },
  );
  onTestFinished(() => {
    opened.close();
    host.remove();
  });
  // Wrapped, so that each call reaches the function assigned by then. The bare variables would
  // hand out what they hold at this moment.
  return { ...opened, shownID: () => shownID(), knownTitle: () => knownTitle() };
}

const title = page.getByRole("heading", { level: 1 });
const choose = async (name: string) => {
  await userEvent.click(page.getByRole("button", { name: "Plus d'options" }));
  await userEvent.click(page.getByRole("menuitem", { name }));
};

test("a session is renamed where its title stands", async () => {
  // Flipped halfway through the test, so the same page meets a refusal first and a success after
  // it.
  let isRefused = true;
  const { callsOf } = await openTitle({
    "session.update": (args) => {
      if (isRefused) throw new Error("Base occupée");
      // Returns the fields of the call, so the new title comes back from the server as well.
      return madeSession(args);
    },
  });
  await choose("Renommer");
  const field = page.getByRole("textbox");
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("TVA de novembre{Enter}");
  await expect.poll(() => callsOf("session.update")).toHaveLength(1);
  // After the refusal the field is still open with the typed name, and Enter alone can send it
  // again.
  await expect.element(field).toHaveValue("TVA de novembre");

  isRefused = false;
  await userEvent.click(field);
  await userEvent.keyboard("{Enter}");
  await expect.element(title).toHaveTextContent("TVA de novembre");

  await userEvent.dblClick(title);
  await userEvent.keyboard("Autre{Escape}");
  await expect.element(title).toHaveTextContent("TVA de novembre");
  // One refused and one accepted; the name dropped with Escape was never sent.
  expect(callsOf("session.update")).toHaveLength(2);

  await userEvent.dblClick(title);
  await userEvent.keyboard("TVA de décembre");
  // Leaving the field keeps the name, as Enter does.
  await userEvent.tab();
  await expect.element(title).toHaveTextContent("TVA de décembre");
});

test("a name that one types stays when the agent names the session meanwhile", async () => {
  const { emit, knownTitle } = await openTitle({});
  await choose("Renommer");
  const field = page.getByRole("textbox");
  await userEvent.keyboard("Bilan");
  leaveWindow();
  // It has the default id `ses`, so the event concerns the session on screen.
  const info = madeSession({ title: "Déclaration de TVA" });
  const payload = { type: "session.updated", properties: { info } } as const;
  emit({ directory: info.directory, payload });
  // Waits until the new title is in the store; before that, an unchanged field would prove
  // nothing.
  await expect.poll(knownTitle).toBe("Déclaration de TVA");
  await expect.element(field).toHaveValue("Bilan");
  await userEvent.keyboard("{Escape}");
  // Escape drops the typed name and brings out the agent's title, not the one from before the
  // renaming.
  await expect.element(title).toHaveTextContent("Déclaration de TVA");
});

test("a deleted session gives way to the next one that isn't a sub-agent's", async () => {
  let end = () => {};
  // Keeps the deletion pending until the test calls `end`, which gives time to look at the page
  // meanwhile.
  const stopped = new Promise<boolean>((resolve) => {
    end = () => resolve(true);
  });
  const { callsOf, shownID } = await openTitle({ "session.delete": () => stopped });
  await choose("Supprimer");
  const confirm = page.getByRole("button", { name: "Supprimer la session" });
  await userEvent.click(confirm);
  // Its agent takes a while to stop: nobody deletes it twice.
  await expect.element(confirm).not.toBeInTheDocument();
  end();
  await expect.poll(shownID).toBe("ses_next");
  // The whole list is compared, so a second call or another session's id would fail here.
  expect(callsOf("session.delete")).toEqual([{ sessionID: "ses" }]);
});

test("a sub-agent's session is called by its task, and can't be renamed", async () => {
  // The sub-agent's session goes first because the page opens the first one; its parent stays in
  // the list.
  await openTitle(
    {},
    [sessions[1], sessions[0]].flatMap((session) => session ?? []),
  );
  await expect.element(title).toHaveTextContent(/^Lecture$/);
  await userEvent.dblClick(title);
  await expect.element(page.getByRole("textbox")).not.toBeInTheDocument();
  // The menu is missing as a whole, so the other way to rename is closed too.
  await expect
    .element(page.getByRole("button", { name: "Plus d'options" }))
    .not.toBeInTheDocument();
});
