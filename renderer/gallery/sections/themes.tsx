/*
 * Shows the desktop themes in light and dark, so that their colours can be compared side by side.
 * Themes loads them once, keeps the id of the chosen one, and draws a swatch for each of its
 * tokens above a card per theme and mode. Both views get their tokens from resolve and set them as
 * CSS variables on their own root element, so the themes on one page don't mix. A click on a card
 * changes nothing but the chosen id.
 */
import { createMemo, createResource, createSignal, For, Show } from "solid-js";
import { useTheme } from "../../theme/context";
import type { DesktopTheme, Mode, Tokens } from "../../theme/theme";
import { resolveThemeVariant, themeToCss } from "../../theme/tokens/resolve";
import { resolveThemeVariantV2 } from "../../theme/tokens/v2-resolve";
import type { Section } from "../section";
import "./themes.css";

const modes: readonly Mode[] = ["light", "dark"];

/**
 * The second spread wins where both generations give the same name.
 */
const resolve = (theme: DesktopTheme, mode: Mode): Tokens => ({
  ...resolveThemeVariant(theme[mode], mode === "dark"),
  ...resolveThemeVariantV2(theme[mode], mode === "dark"),
});

/** Names before their first hyphen, those of the second generation before their third. */
const familyOf = (name: string) =>
  /^v2-[a-z]+/.exec(name)?.[0] ??
  (name.startsWith("base") ? "surface" : (name.split("-")[0] ?? ""));

/**
 * JSX drops the line breaks and indentation of the source, so each break, and each space at a
 * line's end, is written out as a string; the pre element then keeps them.
 */
const Code = () => (
  <pre class="themes-code">
    <i data-part="comment">-- Solde du compte 401</i>
    {"\n"}
    <i data-part="keyword">SELECT</i> <i data-part="primitive">sum</i>(
    <i data-part="property">credit</i> <i data-part="operator">-</i>{" "}
    <i data-part="variable">debit</i>) <i data-part="keyword">FROM</i>{" "}
    <i data-part="type">ecritures</i>
    {"\n"}
    <i data-part="keyword">WHERE</i> compte = <i data-part="string">'401'</i>{" "}
    <i data-part="keyword">LIMIT</i> <i data-part="constant">10</i>
  </pre>
);

function Card(props: { theme: DesktopTheme; mode: Mode; onChoose: () => void }) {
  // Variables set on the button are inherited by all inside it, which is how the var() names below
  // find this card's theme and not the page's.
  const css = createMemo(() => themeToCss(resolve(props.theme, props.mode)));
  return (
    <button type="button" class="themes-card" style={css()} onClick={() => props.onChoose()}>
      <strong>{props.theme.name}</strong>
      <span>
        Facture 2024-118 <em>en attente</em> <small>12 mars</small>
      </span>
      <Code />
      <span class="themes-fills">
        <For each={["brand", "interactive", "success", "warning", "critical", "info"]}>
          {(fill) => (
            <b
              style={{
                background: `var(--surface-${fill}-base)`,
                color: `var(--text-on-${fill}-base)`,
              }}
            >
              Aa
            </b>
          )}
        </For>
      </span>
    </button>
  );
}

function AllTokens(props: { theme: DesktopTheme; mode: Mode }) {
  const tokens = createMemo(() => resolve(props.theme, props.mode));
  const names = () => Object.keys(tokens());
  // A Set keeps the order of first appearance, so families stand in the order of the tokens. Names
  // that start with base fall in with surface: base-hover and surface-brand-base share one
  // heading, while v2-text-muted goes under v2-text.
  const families = createMemo(() => [...new Set(names().map(familyOf))]);
  return (
    <div class="themes-tokens" style={themeToCss(tokens())}>
      <For each={families()}>
        {(family) => (
          <section>
            <h3>{family}</h3>
            <For each={names().filter((name) => familyOf(name) === family)}>
              {(name) => (
                <i
                  title={`${name}: ${tokens()[name]}`}
                  style={
                    name.includes("elevation")
                      ? { "box-shadow": `var(--${name})` }
                      : { background: `var(--${name})` }
                  }
                />
              )}
            </For>
          </section>
        )}
      </For>
    </div>
  );
}

function Themes() {
  const service = useTheme();
  // The resource is undefined until loading is done, so the outer Show stays empty till then;
  // reading it after a failed load throws in Solid.
  const [themes] = createResource(service.loadThemes);
  // If no loaded theme has this id, the upper half is left out and the cards below still show.
  const [chosen, setChosen] = createSignal("tolvo");
  return (
    <Show when={themes()}>
      {(loaded) => (
        <>
          <Show when={loaded()[chosen()]}>
            {(theme) => (
              <>
                <h2>Every token of {theme().name}</h2>
                <div class="themes-pair">
                  <For each={modes}>{(mode) => <AllTokens theme={theme()} mode={mode} />}</For>
                </div>
              </>
            )}
          </Show>
          <h2>All themes</h2>
          <div class="themes-pair">
            <For each={service.ids()}>
              {(id) => (
                <Show when={loaded()[id]}>
                  {(theme) => (
                    <For each={modes}>
                      {(mode) => (
                        <Card theme={theme()} mode={mode} onChoose={() => setChosen(id)} />
                      )}
                    </For>
                  )}
                </Show>
              )}
            </For>
          </div>
        </>
      )}
    </Show>
  );
}

export default { title: "Themes", component: Themes } satisfies Section;
