import { counted } from "../../foundation/plural";
import { groupBy } from "../../foundation/values";
import { isNatureOnly, joinParts, plain } from "../events/text";
import { type ActivityTypology, typologies, typologyRank } from "../events/typologies";
import type { ActivityEffect, ActivityEvent } from "../records";
import { type ActivityIntent, intentOf } from "./intents";
import { type FiscalScope, fiscalScopeOf } from "./scope";

/** Events that served one purpose. */
export interface ActivityEpisode {
  readonly key: string;
  readonly title: string;
  readonly summary: string;
  readonly scope: FiscalScope | undefined;
  /** Why the agent acted. */
  readonly reasons: readonly string[];
  readonly tone: EpisodeTone;
  readonly events: readonly ActivityEvent[];
  readonly typology: ActivityTypology;
  /** What all events open, if it is one thing. */
  readonly target: string | undefined;
}

/** The worst first. */
const tones = ["critical", "warning", "success", "neutral"] as const;
type EpisodeTone = (typeof tones)[number];

/** An event with what its texts say it was for. */
interface Read {
  readonly event: ActivityEvent;
  readonly scope: FiscalScope | undefined;
  readonly intent: ActivityIntent | undefined;
}

/** The work on a return comes first, then what needs attention. */
export function buildEpisodes(events: readonly ActivityEvent[]): ActivityEpisode[] {
  const sharing = groupBy(events, reasonOf);
  const purposeOf = ({ event, intent }: Read) => {
    if (intent) return `intent:${intent.key}`;
    // An episode for one event would only tell it twice.
    const reason = reasonOf(event);
    const isShared = reason && (sharing.get(reason)?.length ?? 0) > 1;
    return isShared ? `reason:${reason}` : `kind:${event.typology}`;
  };
  const episodes = groupBy(
    events.map(read),
    (one) => `${one.scope?.month ?? ""}:${purposeOf(one)}`,
  );
  return [...episodes]
    .map(([key, members]) => toEpisode(key, members))
    .sort((one, other) => one.weight - other.weight);
}

const reasonOf = ({ reasons: [first = ""] }: ActivityEvent) => plain(first);

function read(event: ActivityEvent): Read {
  const { typology, title, done, detail, target, reasons } = event;
  const text = [title, done, detail, target, ...reasons].join(" ");
  return { event, scope: fiscalScopeOf(text), intent: intentOf(typology, text) };
}

function toEpisode(key: string, members: readonly Read[]) {
  // Answers and undone changes leave the order alone, or a click would meet another row.
  const rankOf = ({ effects, isBlocked, typology }: ActivityEvent) =>
    typologyRank(typology) - (isBlocked || effects.some(isQuestion) ? 100 : 0);
  const events = members
    .map(({ event }) => event)
    .sort((one, other) => rankOf(one) - rankOf(other));
  const [intent] = members
    .flatMap((member) => member.intent ?? [])
    .sort((one, other) => one.rank - other.rank);
  const scopes = members.flatMap((member) => member.scope ?? []);
  const scope = scopes.find(({ form }) => form === "CA3") ?? scopes[0];
  const reasons = [...new Set(events.flatMap((event) => event.reasons))];
  const targets = new Set(events.map(({ target }) => target?.split("#")[0]));
  const [target] = targets;
  const title = intent?.label ?? titleOf(events, scope);
  const isUndone = events.every((event) => event.isUndone);
  const tone = isUndone ? "neutral" : toneOf(events, isOpen);
  return {
    ...{ key, title, scope, reasons, tone, events },
    summary: summaryOf(title, events, tone),
    typology: events[0]?.typology ?? "documents",
    target: targets.size === 1 ? target : undefined,
    weight:
      tones.indexOf(toneOf(events, isQuestion)) * 100 +
      (scope ? 0 : 1000) +
      (intent?.rank ?? 90) +
      (reasons.length > 0 ? 0 : 5),
  };
}

const isQuestion = ({ kind }: ActivityEffect) => kind === "added";
export const isOpen = (effect: ActivityEffect) => isQuestion(effect) && !effect.isAnswered;

function toneOf(events: readonly ActivityEvent[], asks: typeof isOpen): EpisodeTone {
  if (events.some(({ isBlocked }) => isBlocked)) return "critical";
  if (events.some(({ effects }) => effects.some(asks))) return "warning";
  return events.some(({ changes }) => changes.length > 0) ? "success" : "neutral";
}

function titleOf(events: readonly ActivityEvent[], scope: FiscalScope | undefined): string {
  const [first, ...others] = events;
  if (!first) return "";
  // The scope stands above it with the name of the return.
  if (others.length === 0)
    return scope && first.typology === "declarations" ? first.done : first.title;
  const kinds = new Set(events.map(({ typology }) => typology));
  const areOf = (...named: readonly ActivityTypology[]) =>
    [...kinds].every((kind) => named.includes(kind));
  if (areOf("documents")) return "Pièces traitées";
  if (kinds.has("documents")) return "Dossier comptable traité";
  if (areOf("declarations", "fiscal")) return "Déclaration fiscale mise à jour";
  if (areOf("accounting", "bank", "reconciliation")) return "Comptabilité mise à jour";
  return others.every(({ done }) => done === first.done) ? first.done : "Activité métier";
}

const mostParts = 4;

function summaryOf(title: string, events: readonly ActivityEvent[], tone: EpisodeTone): string {
  const [first, ...others] = events;
  const names = new Set(events.map((event) => event.title).filter((name) => !isNatureOnly(name)));
  const kinds = groupBy(events, ({ typology }) => typology);
  const counts = [...kinds].map(([kind, { length }]) =>
    counted(length, typologies[kind as ActivityTypology].subject),
  );
  const parts =
    others.length === 0
      ? [first?.title, first?.done, first?.detail].filter((part) => part !== title)
      : [...[...names].slice(0, 2), ...counts];
  // How it ended is what nobody may miss.
  return joinParts([...parts.slice(0, mostParts - 1), outcomeOf(events, tone)]) ?? "";
}

function outcomeOf(events: readonly ActivityEvent[], tone: EpisodeTone) {
  const effects = events.flatMap((event) => event.effects);
  const open = effects.filter(isOpen).length;
  const resolved = effects.filter(({ kind }) => kind === "resolved").length;
  // Of a single one its row says so.
  if (events.every(({ isUndone }) => isUndone)) return events.length > 1 && "tout est annulé";
  if (tone === "critical") return "point bloquant";
  if (open > 0) return `${counted(open, "point")} à vérifier`;
  if (resolved > 0) return counted(resolved, "blocage résolu");
  return tone === "success" && "mise à jour effectuée";
}
