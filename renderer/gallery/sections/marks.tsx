/*
 * Shows the logo, splash, wordmark and app icon at several sizes, then the typefaces on a common
 * sample line. Nothing here has state: sizes and font families are plain arrays that For turns
 * into figures. The logo and wordmark are sized by the box around them, while the icon image gets
 * its width and height directly.
 */
import { For } from "solid-js";
import { MONO_NERD_FONTS } from "../../kit/fonts/faces";
import { Logo, Splash, Wordmark } from "../../kit/marks/marks";
import type { Section } from "../section";
import "./marks.css";

/**
 * Mixes digits, a currency sign, accents, ligatures and guillemets, so a glyph that a face lacks
 * stands out. It is set in both regular and bold.
 */
const sample = "Journal des achats · 401 000 · 1 234 567,89 € · œ ç É «ff»";

/**
 * Font families are quoted in the style, so a name with spaces or digits still reads as one
 * family.
 */
function Marks() {
  return (
    <>
      <div class="gallery-row">
        <For each={[16, 20, 24, 32, 48, 96]}>
          {(size) => (
            <figure>
              <div style={{ width: `${size}px` }}>
                <Logo />
              </div>
              <figcaption>{size}</figcaption>
            </figure>
          )}
        </For>
        <figure>
          <div class="marks-waiting">
            <Splash />
          </div>
          <figcaption>Splash, half transparent</figcaption>
        </figure>
        <For each={[64, 32, 16]}>
          {(size) => (
            <figure>
              <img src="/icon.svg" width={size} height={size} alt="" />
              <figcaption>icon {size}</figcaption>
            </figure>
          )}
        </For>
      </div>
      <h2>Wordmark</h2>
      <div class="gallery-row">
        <For each={[86, 171, 342, 513]}>
          {(size) => (
            <figure>
              <div style={{ width: `${size}px` }}>
                <Wordmark />
              </div>
              <figcaption>{size}</figcaption>
            </figure>
          )}
        </For>
      </div>
      <h2>Typefaces</h2>
      <dl class="marks-faces">
        <For each={["Inter", "IBM Plex Mono", ...MONO_NERD_FONTS.map(({ family }) => family)]}>
          {(family) => (
            <>
              <dt class="gallery-note">{family}</dt>
              <dd style={{ "font-family": `"${family}"` }}>
                {sample} <b>{sample}</b>
              </dd>
            </>
          )}
        </For>
      </dl>
    </>
  );
}

export default { title: "Marks and typefaces", component: Marks } satisfies Section;
