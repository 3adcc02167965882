/*
 * Shows the highlights of a release one page at a time in a dialog. Arrow keys, the row of page
 * buttons and the primary button all move the same `page` signal, from which the shown note and
 * the button's label follow. On the last page the primary button closes the dialog; the ghost
 * button closes it from any page and turns the notes off in the settings.
 */
import { createSignal, For, Match, Show, Switch } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { useSettings } from "../../foundation/settings/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { TolvoTag } from "../../kit/tag/tag";
import type { ReleaseHighlight, ReleaseMedia } from "./changelog";
import "./dialog.css";

/** Leafs through what a release brought. */
export function DialogReleaseNotes(props: { highlights: readonly ReleaseHighlight[] }) {
  const dialog = useDialog();
  const { general } = useSettings();
  const { t } = useLanguage();
  const [page, setPage] = createSignal(0);
  // An index, not a count: 2 for three highlights, and 0 for a single one, which gets neither page
  // buttons nor arrow keys.
  const last = () => props.highlights.length - 1;

  function onKeyDown(event: KeyboardEvent) {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Returns before `preventDefault`, so other keys keep what the browser does with them.
    if (step === undefined || last() === 0) return;
    event.preventDefault();
    // Stops at both ends instead of wrapping: with three notes, ArrowRight on page 2 gives min(2,
    // 3) = 2.
    setPage((shown) => Math.min(last(), Math.max(0, shown + step)));
  }

  return (
    <TolvoDialog
      title="Nouveautés Tolvo Beta"
      variant="form"
      fit
      action={<TolvoTag variant="info">Beta</TolvoTag>}
    >
      <TolvoDialogBody class="release-note" tabIndex={-1} autofocus onKeyDown={onKeyDown}>
        <TolvoTag variant="info">Mise à jour</TolvoTag>
        <Show when={props.highlights[page()]} keyed>
          {(highlight) => (
            <>
              <h3 class="tolvo-canon-section-title">{highlight.title}</h3>
              <p>{highlight.description}</p>
              <Show when={highlight.media}>{(media) => <Media media={media()} />}</Show>
            </>
          )}
        </Show>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <TolvoButton
          variant="ghost"
          onClick={() => {
            // HighlightsProvider reads this setting: while it is off, a new version is marked as
            // seen without its notes being fetched.
            general.setReleaseNotes(false);
            dialog.close();
          }}
        >
          {t("dialog.releaseNotes.action.hideFuture")}
        </TolvoButton>
        <Show when={last() > 0}>
          <nav class="release-note-pages" aria-label="Notes de version">
            <For each={props.highlights}>
              {(_, index) => (
                <button
                  type="button"
                  aria-label={`Afficher la note ${index() + 1}`}
                  aria-current={index() === page() ? "page" : undefined}
                  onClick={() => setPage(index())}
                />
              )}
            </For>
          </nav>
        </Show>
        <TolvoButton
          variant="primary"
          onClick={() => (page() < last() ? setPage(page() + 1) : dialog.close())}
        >
          {page() < last()
            ? t("dialog.releaseNotes.action.next")
            : t("dialog.releaseNotes.action.getStarted")}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}

/**
 * Other types don't get here, as `parseMedia` drops them. A video has no alt attribute, so its
 * text goes into `aria-label`, and it is muted because browsers tend to block autoplay with sound.
 */
function Media(props: { media: ReleaseMedia }) {
  return (
    <Switch>
      <Match when={props.media.type === "image"}>
        <img src={props.media.src} alt={props.media.alt} />
      </Match>
      <Match when={props.media.type === "video"}>
        <video src={props.media.src} aria-label={props.media.alt} autoplay loop muted playsinline />
      </Match>
    </Switch>
  );
}
