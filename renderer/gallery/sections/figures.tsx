import { For } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { Section } from "../section";
import "./canon.css";

const year = [
  ["412,6 k€", "CA exercice"],
  ["371,9 k€", "Charges exercice"],
  ["—", "Résultat provisoire"],
] as const;

const months = ["Octobre", "Novembre", "Décembre", "Janvier"];
const lanes = [
  [
    { tone: "done", label: "TVA septembre 2026", left: 0, width: 15, isOpen: false },
    { tone: "warning", label: "TVA octobre 2026", left: 25, width: 16, isOpen: true },
    { tone: "upcoming", label: "TVA novembre 2026", left: 50, width: 16, isOpen: false },
  ],
  [{ tone: "planned", label: "Liasse exercice 2026", left: 75, width: 25, isOpen: false }],
];
const legend = [
  ["done", "Fait"],
  ["critical", "Retard"],
  ["warning", "À faire"],
  ["upcoming", "À venir"],
  ["planned", "Prévu"],
] as const;

const percent = (value: number) => `${value}%`;

function Deadlines() {
  return (
    <div class="tolvo-canon-gantt">
      <div class="tolvo-canon-gantt-frame">
        <div class="tolvo-canon-gantt-scroll">
          <div class="tolvo-canon-gantt-inner">
            <div class="tolvo-canon-gantt-today" style={{ left: "34%" }}>
              <span class="tolvo-canon-gantt-today-dot" />
              <span class="tolvo-canon-gantt-today-line" />
            </div>
            <div class="tolvo-canon-gantt-header">
              <div class="tolvo-canon-gantt-year" style={{ left: "0", width: "75%" }}>
                <span class="tolvo-canon-gantt-year-label">2026</span>
              </div>
              <For each={months}>
                {(month, index) => (
                  <div
                    class="tolvo-canon-gantt-month"
                    style={{ left: percent(index() * 25), width: "25%" }}
                  >
                    <span class="tolvo-canon-gantt-month-label">{month}</span>
                  </div>
                )}
              </For>
            </div>
            <For each={lanes}>
              {(bars) => (
                <div class="tolvo-canon-gantt-lane">
                  <For each={months}>
                    {(_, index) => (
                      <span
                        class="tolvo-canon-gantt-gridline"
                        data-year-start={index() === 3 ? "true" : undefined}
                        style={{ left: percent(index() * 25) }}
                      />
                    )}
                  </For>
                  <For each={bars}>
                    {(bar) => (
                      <div
                        class="tolvo-canon-gantt-bar-slot"
                        style={{ left: percent(bar.left), width: percent(bar.width) }}
                      >
                        <div
                          class="tolvo-canon-gantt-bar"
                          data-tone={bar.tone}
                          {...(bar.isOpen && { role: "button", tabindex: 0 })}
                        >
                          <span class="tolvo-canon-gantt-bar-label" style={{ margin: "0 6px" }}>
                            {bar.label}
                          </span>
                        </div>
                      </div>
                    )}
                  </For>
                </div>
              )}
            </For>
          </div>
        </div>
        <div class="tolvo-canon-gantt-indicators">
          <button
            type="button"
            class="tolvo-canon-gantt-indicator"
            data-side="left"
            data-tone="critical"
            style={{ top: "52px" }}
            aria-label="Recentrer TVA août 2026"
          >
            <OutlineIcon name="chevron-left" />
          </button>
        </div>
      </div>
      <div class="tolvo-canon-gantt-legend">
        <For each={legend}>
          {([tone, label]) => (
            <span class="tolvo-canon-gantt-legend-item">
              <span class="tolvo-canon-gantt-legend-swatch" data-tone={tone} />
              {label}
            </span>
          )}
        </For>
      </div>
    </div>
  );
}

const Figures = () => (
  <>
    <h2>Figures side by side</h2>
    <div class="tolvo-canon-statstrip">
      <For each={year}>
        {([value, label]) => (
          <div class="tolvo-canon-statstrip-cell">
            <span
              class="tolvo-canon-statstrip-value"
              data-empty={value === "—" ? "true" : undefined}
            >
              {value}
            </span>
            <span class="tolvo-canon-statstrip-label">{label}</span>
          </div>
        )}
      </For>
    </div>
    <h2>In columns, with what changed</h2>
    <div class="tolvo-canon-statstrip" data-layout="grid">
      <For each={year}>
        {([value, label]) => (
          <div class="tolvo-canon-statstrip-cell">
            <span class="tolvo-canon-statstrip-label">{label}</span>
            <span class="tolvo-canon-statstrip-value" data-tone="success">
              {value}
            </span>
            <span class="tolvo-canon-statstrip-delta">
              <span data-tone="success" class="tolvo-canon-statstrip-delta">
                +3,6 %
              </span>
              vs N-1
            </span>
          </div>
        )}
      </For>
    </div>
    <h2>Deadlines</h2>
    <Deadlines />
  </>
);

export default { title: "Figures and deadlines", component: Figures } satisfies Section;
