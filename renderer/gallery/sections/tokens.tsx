/*
 * Draws the design tokens as swatches, lines of text and boxes, and prints the current value
 * beside many of them. Names go through canon to become CSS variables; the samples use them
 * through var(), while the captions read them from the root element with computed. A further
 * colour, font, height or radius shows up once its name is in the matching list.
 */
import { For } from "solid-js";
import type { Section } from "../section";
import "./tokens.css";

const canon = (name: string) => `--charte-canon-${name}`;
/**
 * Read once while rendering: Solid doesn't track computed styles, so after a change of theme the
 * samples follow, but the printed values stay until the section is drawn again. A variable that
 * isn't set gives an empty text.
 */
const computed = (name: string) =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim();

/**
 * Used twice: with the tone- prefix among the colours, and again for the row of tints.
 */
const tones = ["neutral", "success", "warning", "critical", "info", "skipped"];
const colours = [
  "bg",
  "surface",
  "surface-bg",
  "hairline",
  "fg",
  "text-muted",
  "text-faint",
  "accent",
  "on-accent",
  ...tones.map((tone) => `tone-${tone}`),
];
const fonts = ["display", "title", "dense", "meta", "micro"];
/**
 * These names are complete, while fonts and radii get their prefix at use: the radius control
 * becomes --charte-canon-radius-control.
 */
const heights = ["control-height", "nav-row-height", "menu-row-height", "table-row-height"];
const radii = ["control", "row", "card", "float", "input", "chat-bubble", "chat-bubble-tail"];

function Tokens() {
  return (
    <>
      <div class="gallery-row">
        <For each={colours}>
          {(name) => (
            <figure>
              <div class="tokens-swatch" style={{ background: `var(${canon(name)})` }} />
              <figcaption>
                {name}
                <br />
                {computed(canon(name))}
              </figcaption>
            </figure>
          )}
        </For>
      </div>

      <h2>Tones on their own tint</h2>
      <div class="gallery-row">
        <For each={tones}>
          {(tone) => (
            <span class="tokens-tone" style={{ "--tone": `var(${canon(`tone-${tone}`)})` }}>
              {tone}
            </span>
          )}
        </For>
        <span class="tokens-accent">on-accent</span>
      </div>

      <h2>Text</h2>
      <For each={fonts}>
        {(name) => (
          <p style={{ "font-size": `var(${canon(`font-${name}`)})` }}>
            Rapprochement bancaire de novembre{" "}
            <span class="gallery-note">
              font-{name} {computed(canon(`font-${name}`))}
            </span>
          </p>
        )}
      </For>

      <h2>Heights</h2>
      <div class="gallery-row">
        <For each={heights}>
          {(name) => (
            <figure>
              <div class="tokens-box" style={{ height: `var(${canon(name)})` }} />
              <figcaption>
                {name} {computed(canon(name))}
              </figcaption>
            </figure>
          )}
        </For>
      </div>

      <h2>Corners and shadow</h2>
      <div class="gallery-row">
        <For each={radii}>
          {(name) => (
            <figure>
              <div
                class="tokens-box"
                data-corner={name}
                style={{ "border-radius": `var(${canon(`radius-${name}`)})` }}
              />
              <figcaption>
                radius-{name} {computed(canon(`radius-${name}`))}
              </figcaption>
            </figure>
          )}
        </For>
        <figure>
          <div class="tokens-float" />
          <figcaption>shadow-float</figcaption>
        </figure>
      </div>
    </>
  );
}

export default { title: "Tokens", component: Tokens } satisfies Section;
