/*
 * Draws the searchable list of models with two further actions below it, and reports each outcome
 * through its props without closing anything itself. The typed query feeds one memo that filters
 * and groups the models, and the rows, the empty notice and the Enter key work from that result. A
 * choice is written to the shared model state first and then announced by onSelect, so whoever
 * holds the list can close it. Enter is handled in the search field, the vertical arrows on the
 * surrounding element, which gets them as they bubble.
 */
import { createEffect, createMemo, createSignal, For, on, onMount, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { ProviderIcon } from "../../kit/icons/provider-icon";
import { tolvoMenuLabelClass, tolvoMenuSeparatorClass } from "../../kit/menu/classes";
import {
  TolvoMenuCheck,
  TolvoMenuEmpty,
  TolvoMenuRow,
  TolvoMenuSearch,
  TolvoMenuSearchInput,
} from "../../kit/menu/rows";
import { TolvoTag } from "../../kit/tag/tag";
import type { ListedModel } from "../../state/models/context";
import { useLocal } from "../../state/models/local";
import { isFree } from "../../state/models/providers";
import { tolvoSupportsRequiredAttachments } from "../../state/models/reference";
import { groupModels, modelMatches } from "./listing";
import "./models.css";

interface ModelListProps {
  onSelect: () => void;
  onManage: () => void;
  onConnectProvider: () => void;
}

/** The models that can read pieces, to choose one for the session. */
export function TolvoModelSelectorList(props: ModelListProps) {
  const { model } = useLocal();
  const { t } = useLanguage();
  const [query, setQuery] = createSignal("");
  let search: HTMLInputElement | undefined;
  let list: HTMLDivElement | undefined;
  onMount(() => {
    // The rows exist once mounted, but their place in the popover may not be settled, hence the
    // wait of a frame. Where no row is active, nothing scrolls.
    const current = list?.querySelector('[data-active="true"]');
    requestAnimationFrame(() => current?.scrollIntoView({ block: "center" }));
  });

  // Hidden models and those that fail the attachment check go before the query is applied, so a
  // search cannot bring them back. Grouping comes last, so a provider without a match gets no
  // heading.
  const groups = createMemo(() =>
    groupModels(
      model
        .list()
        .filter((each) => model.visible({ providerID: each.provider.id, modelID: each.id }))
        .filter(tolvoSupportsRequiredAttachments)
        .filter((each) => modelMatches(each, query())),
    ),
  );
  // A new query starts at the top, where the model stands that Enter takes. Deferred, because a
  // run at the start would compete with the scroll to the current model.
  createEffect(on(query, () => list?.scrollTo({ top: 0 }), { defer: true }));
  // Two providers can offer the same model id, so both ids have to agree.
  const isCurrent = (each: ListedModel) =>
    each.id === model.current()?.id && each.provider.id === model.current()?.provider.id;

  function choose(each: ListedModel) {
    model.set({ providerID: each.provider.id, modelID: each.id }, { recent: true });
    props.onSelect();
  }

  /** The arrows go through the rows, from the search field on. */
  function onKeyDown(event: KeyboardEvent & { currentTarget: HTMLElement }) {
    // Other keys give undefined and keep their usual effect.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // Queried at each press, because the rows change with the search. They come in document order:
    // the field, the models, then the two actions.
    const stops = [
      ...event.currentTarget.querySelectorAll<HTMLElement>("input, .tolvo-canon-menu-row:not(div)"),
    ];
    const place = stops.indexOf(document.activeElement as HTMLElement);
    // Wraps at both ends. With 6 stops, up from the field gives (0 - 1) % 6 = -1, which at() reads
    // as the last row; down from that row gives (5 + 1) % 6 = 0, the field again.
    stops.at((place + step) % stops.length)?.focus();
  }

  function onSearchKey(event: KeyboardEvent) {
    // The top row of the list, or undefined when nothing matches.
    const [first] = groups()[0]?.models ?? [];
    // An Enter that ends an input method's composition belongs to the text, and a blank query has
    // singled out no model to take.
    if (event.key !== "Enter" || event.isComposing || !first || !query().trim()) return;
    event.preventDefault();
    choose(first);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the rows within
    <div class="tolvo-model-popover-content" onKeyDown={onKeyDown}>
      <TolvoMenuSearch>
        <OutlineIcon name="search" />
        <TolvoMenuSearchInput
          ref={search}
          autofocus
          aria-label={t("dialog.model.search.placeholder")}
          placeholder={t("dialog.model.search.placeholder")}
          value={query()}
          onInput={(event) => setQuery(event.currentTarget.value)}
          onKeyDown={onSearchKey}
        />
        <Show when={query().trim()}>
          <TolvoIconButton
            icon="x"
            iconSize={14}
            aria-label={t("common.clear")}
            onClick={() => {
              setQuery("");
              // The clear button vanishes with the query and would take the focus with it.
              search?.focus();
            }}
          />
        </Show>
      </TolvoMenuSearch>
      <div ref={list} class="tolvo-model-popover-list tolvo-scroll-fade">
        <For
          each={groups()}
          fallback={
            <TolvoMenuEmpty class="tolvo-model-popover-empty" role="status">
              {t("dialog.model.empty")}
            </TolvoMenuEmpty>
          }
        >
          {({ provider, models }) => (
            <section class="tolvo-model-popover-group" aria-label={provider.name}>
              <div
                class={tolvoMenuLabelClass("tolvo-model-popover-group-label")}
                aria-hidden="true"
              >
                <ProviderIcon id={provider.id} class="tolvo-model-popover-provider" />
                {provider.name}
              </div>
              <For each={models}>
                {(each) => (
                  <TolvoMenuRow
                    class="tolvo-model-popover-row"
                    active={isCurrent(each)}
                    aria-current={isCurrent(each) ? "true" : undefined}
                    onClick={() => choose(each)}
                  >
                    <span class="tolvo-model-popover-name">{each.name}</span>
                    <Show when={isFree(provider.id, each.cost)}>
                      <TolvoTag data-plain="true">{t("model.tag.free")}</TolvoTag>
                    </Show>
                    <Show when={each.latest}>
                      <TolvoTag data-plain="true">{t("model.tag.latest")}</TolvoTag>
                    </Show>
                    <Show when={isCurrent(each)}>
                      <TolvoMenuCheck class="tolvo-model-popover-check">
                        <OutlineIcon name="check" />
                      </TolvoMenuCheck>
                    </Show>
                  </TolvoMenuRow>
                )}
              </For>
            </section>
          )}
        </For>
      </div>
      <hr class={tolvoMenuSeparatorClass("tolvo-model-popover-sep")} />
      <div class="tolvo-model-popover-actions">
        <TolvoMenuRow class="tolvo-model-popover-action-row" onClick={props.onConnectProvider}>
          <OutlineIcon name="plus" />
          {t("command.provider.connect")}
        </TolvoMenuRow>
        <TolvoMenuRow class="tolvo-model-popover-action-row" onClick={props.onManage}>
          <OutlineIcon name="sliders-horizontal" />
          {t("dialog.model.manage")}
        </TolvoMenuRow>
      </div>
    </div>
  );
}
