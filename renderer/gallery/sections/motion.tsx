/*
 * Shows the kit's moving parts: spinners, progress circles, animated numbers and counts,
 * shimmering and revealed texts, along with avatars and a scroll view. One counter drives the
 * changing examples, and each derives its value from the count by arithmetic. They therefore step
 * together every two seconds and need no timers of their own here. The spinners, avatars and
 * scroll view don't read the counter.
 */
import { createSignal, For, onCleanup } from "solid-js";
import { AnimatedNumber } from "../../kit/animated-number/animated-number";
import { AnimatedCountList } from "../../kit/animated-number/count-label";
import { Avatar } from "../../kit/avatar/avatar";
import { ProgressCircle } from "../../kit/progress-circle/progress-circle";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import { Spinner } from "../../kit/spinner/spinner";
import { TolvoSpinnerTetris } from "../../kit/spinner-tetris/spinner-tetris";
import { TextReveal } from "../../kit/text-reveal/text-reveal";
import { TextShimmer } from "../../kit/text-shimmer/text-shimmer";
import type { Section } from "../section";
import "./motion.css";

/**
 * Shown one per beat, in this order and round again. The first two share their opening words, so
 * that step changes just the end of the text.
 */
const thoughts = [
  "Lecture des relevés",
  "Lecture des relevés de novembre",
  "Rapprochement des mouvements",
  "Contrôle de la TVA",
];

function Motion() {
  // Counts up without a limit, and the examples take remainders to stay in range. The progress
  // circle goes 0, 20, 40, 60, 80, 100 and back to 0. The three counts have periods of 4, 3 and 2
  // beats, so all are zero together at beat 0 and again at beat 12. The balance has no remainder
  // and grows faster and faster: 9, 46, 157, 342, which also adds digits.
  const [beat, setBeat] = createSignal(0);
  const timer = setInterval(() => setBeat((count) => count + 1), 2_000);
  // Without this the interval would go on counting after the reader has left the page, and each
  // visit would add another one.
  onCleanup(() => clearInterval(timer));
  // False on every fourth beat, so the shimmer runs for six seconds and pauses for two. Both
  // shimmering texts use it and stop together. The second one's offset of 19 is the 18 characters
  // of the first text plus the space between them.
  const isWorking = () => beat() % 4 !== 3;

  return (
    <>
      <h2>Busy</h2>
      <div class="gallery-row">
        <Spinner />
        <Spinner class="motion-large" />
        <span class="motion-accent">
          <TolvoSpinnerTetris />
        </span>
        <span class="motion-accent">
          <TolvoSpinnerTetris cell={12} gap={3} />
        </span>
        <TolvoSpinnerTetris cell={12} gap={3} variant="pixel" />
        <For each={[undefined, 0, 12, 50, 87, 100]}>
          {(percentage) => <ProgressCircle percentage={percentage} strokeWidth={2} />}
        </For>
        <ProgressCircle percentage={(beat() * 20) % 120} size={40} />
      </div>

      <h2>Numbers and counts</h2>
      <p class="motion-number">
        Solde <AnimatedNumber value={9 + beat() * beat() * 37} /> €
      </p>
      <p>
        <AnimatedCountList
          fallback="Rien pour le moment"
          items={[
            {
              key: "read",
              count: beat() % 4,
              one: "{{count}} lecture",
              other: "{{count}} lectures",
            },
            {
              key: "search",
              count: beat() % 3,
              one: "{{count}} recherche",
              other: "{{count}} recherches",
            },
            { key: "list", count: beat() % 2, one: "{{count}} liste", other: "{{count}} listes" },
          ]}
        />
      </p>

      <h2>Texts</h2>
      <p>
        <TextShimmer text="Analyse des pièces" active={isWorking()} />{" "}
        <TextShimmer text="F-0042.pdf" offset={19} active={isWorking()} />
      </p>
      <p>
        <TextReveal text={thoughts[beat() % thoughts.length]} travel={25} duration={700} />
      </p>

      <h2>Avatars</h2>
      <div class="gallery-row">
        <For each={["small", "normal", "large"] as const}>
          {(size) => (
            <>
              <Avatar fallback="Boulangerie" size={size} />
              <Avatar
                fallback="étude"
                size={size}
                background="var(--avatar-background-purple)"
                foreground="var(--avatar-text-purple)"
              />
              <Avatar fallback="x" src="/icon.svg" size={size} />
            </>
          )}
        </For>
      </div>

      <h2>Scroll view</h2>
      <ScrollView class="motion-scroll">
        <div>
          <For each={Array.from({ length: 40 })}>
            {(_, index) => <p>Mouvement bancaire n° {index() + 1}</p>}
          </For>
        </div>
      </ScrollView>
    </>
  );
}

export default { title: "Motion and scrolling", component: Motion } satisfies Section;
