/*
 * Shows the upper parts of a work screen: breadcrumb with menus, a segmented switch, tabs and
 * scrolling text, followed by titles, an alert, cards and frames. Only the breadcrumb has state:
 * its two menus share the chosen year. The tabs and other buttons are static markup that shows how
 * the classes and attributes look together.
 */
import { createSignal, For } from "solid-js";
import { TolvoBreadcrumbMenuSegment } from "../../kit/work-screen/breadcrumb-menu";
import {
  TolvoBreadcrumb,
  TolvoBreadcrumbSeparator,
  TolvoWorkHead,
  TolvoWorkScreen,
  TolvoWorkScreenScroll,
  TolvoWorkScreenSurface,
} from "../../kit/work-screen/work-screen";
import type { Section } from "../section";
import "./canon.css";
import "./heads.css";

/**
 * Label, count and tone. Leave the count undefined for a tab without a badge: the markup tests it
 * with &&, so 0 would be rendered as a bare number instead of nothing.
 */
const tabs = [
  ["Général", undefined, undefined],
  ["Montants", 3, undefined],
  ["Lignes", 12, "critical"],
] as const;

/**
 * Serves twice, as the options of the last breadcrumb segment and as the children of "Liasse
 * fiscale" in the first. The label has the same form as the one the last segment builds from the
 * current year, so change both together.
 */
const years = ["2026", "2025"].map((value) => ({ value, label: `Exercice ${value}` }));
const returns = [
  { value: "summary", label: "Synthèse" },
  { value: "liasse", label: "Liasse fiscale", children: years },
];

function WorkHead() {
  // Both menus report to setYear. Once it receives "2025", the last segment reads "Exercice 2025"
  // and the first gets ["2025"] as its active values, which keeps the two in step. The value has
  // to be one of those in years for a menu to find it.
  const [year, setYear] = createSignal("2026");
  // The head sits beside the scroll area and not inside it, so it stays in place while the tabs
  // and text move. The sentence is repeated 12 times to give the area something to scroll. Only
  // the first tab is selected, by its index, and clicks do not change that.
  return (
    <TolvoWorkScreen class="heads-panel">
      <TolvoWorkScreenSurface>
        <TolvoWorkHead>
          <TolvoBreadcrumb>
            <TolvoBreadcrumbMenuSegment
              variant="ancestor"
              value="liasse"
              activeValues={[year()]}
              label="Liasse fiscale"
              options={returns}
              onSelect={setYear}
            />
            <TolvoBreadcrumbSeparator />
            <TolvoBreadcrumbMenuSegment
              variant="leaf"
              value={year()}
              label={`Exercice ${year()}`}
              options={years}
              onSelect={setYear}
            />
          </TolvoBreadcrumb>
          <div class="tolvo-canon-segmented heads-end" data-variant="plain">
            <button type="button" class="tolvo-canon-segmented-item" aria-pressed="true">
              Actions
            </button>
            <button type="button" class="tolvo-canon-segmented-item" aria-pressed="false">
              Historique
            </button>
          </div>
        </TolvoWorkHead>
        <TolvoWorkScreenScroll>
          <div class="tolvo-canon-tabbar" role="tablist" aria-label="Parties de la pièce">
            <For each={tabs}>
              {([label, count, tone], index) => (
                <button
                  type="button"
                  role="tab"
                  class="tolvo-canon-tab"
                  aria-selected={index() === 0}
                  data-tone={tone}
                >
                  <span class="tolvo-canon-tab-label">{label}</span>
                  {count && <span class="tolvo-canon-tab-count">{count}</span>}
                </button>
              )}
            </For>
          </div>
          <p>{"Ce qui est plus long que l’écran défile et s’efface vers le bas. ".repeat(12)}</p>
        </TolvoWorkScreenScroll>
      </TolvoWorkScreenSurface>
    </TolvoWorkScreen>
  );
}

/**
 * The heading levels follow on from the h2 above: h3 for the page title, h4 for the section. The
 * alert takes its look from data-tone, and its link is a button inside the sentence, with an
 * explicit space before it because JSX drops the line break there.
 */
const Titles = () => (
  <div class="heads-titles">
    <h3 class="tolvo-canon-page-title">Santé de l’entreprise</h3>
    <div class="tolvo-canon-section-header">
      <h4 class="tolvo-canon-section-title">Qui relancer</h4>
      <span class="tolvo-canon-section-sub">4 clients, 12 480,00 €</span>
      <button type="button" class="tolvo-canon-link">
        Tout afficher
      </button>
    </div>
    <div class="tolvo-canon-alert" data-tone="warning">
      <div class="tolvo-canon-alert-body">
        <p class="tolvo-canon-alert-title">Période incomplète</p>
        <p class="tolvo-canon-alert-text">
          Trois mouvements n’ont pas de pièce.{" "}
          <button type="button" class="tolvo-canon-alert-link">
            Les voir
          </button>
        </p>
      </div>
    </div>
  </div>
);

/**
 * A card carries a title and a description of its own, whereas the frame is a plain border around
 * whatever it is given, here a single word.
 */
const Frames = () => (
  <div class="heads-frames">
    <div class="tolvo-canon-card">
      <p class="tolvo-canon-card-title">Four à soles</p>
      <p class="tolvo-canon-card-desc">Acquis le 12/03/2026, amorti sur 7 ans</p>
    </div>
    <div class="tolvo-canon-frame heads-frame">Graphique</div>
  </div>
);

const Heads = () => (
  <>
    <h2>Head of a work screen, sections of a piece</h2>
    <WorkHead />
    <h2>Titles, links, cards and frames</h2>
    <div class="canon-columns">
      <Titles />
      <Frames />
    </div>
  </>
);

export default { title: "Heads and titles", component: Heads } satisfies Section;
