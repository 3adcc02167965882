import type { Day } from "../../../platform/accounting/records/days";
import { counted } from "../../foundation/plural";
import { groupBy } from "../../foundation/values";
import { isName, isNatureOnly, joinParts, plain } from "../events/text";
import {
  type ActivityTypology,
  type Typology,
  typologies,
  typologyRank,
} from "../events/typologies";
import { type ActivityEffect, type ActivityEvent, type ActivityTone, tones } from "../records";
import { type ActivityIntent, intentOf } from "./intents";
import { type FiscalScope, fiscalScopeOf, speaksOfReturn } from "./scope";

/** Events that served one purpose, or like ones of a day. */
export interface ActivityEpisode {
  readonly key: string;
  readonly title: string;
  readonly summary: string;
  readonly scope: FiscalScope | undefined;
  /** On which its work was done, where no return is its scope. */
  readonly day: Day | undefined;
  /** Why the agent acted; where each event has a reason of its own, it stands there. */
  readonly reasons: readonly string[];
  readonly tone: ActivityTone;
  readonly events: readonly ActivityEvent[];
  readonly typology: ActivityTypology;
  /** What all events open, if it is one thing. */
  readonly target: string | undefined;
}

/** An event with what its texts say it was for. */
interface Read {
  readonly event: ActivityEvent;
  readonly scope: FiscalScope | undefined;
  readonly intent: ActivityIntent | undefined;
}

/** The work on a return comes first, then the last day's, with what needs attention before the rest. */
export function buildEpisodes(events: readonly ActivityEvent[]): ActivityEpisode[] {
  return [...groupBy(events.map(read), purposeOf)]
    .map(([key, members]) => toEpisode(key, members))
    .sort(
      (one, other) =>
        Number(!one.scope) - Number(!other.scope) ||
        (other.day ?? "").localeCompare(one.day ?? "") ||
        one.weight - other.weight,
    );
}

/** Their reasons don't part events: agents give each piece one of its own. */
function purposeOf({ event: { typology, day }, scope, intent }: Read): string {
  const kind = scope ? "" : typologies[typology].together;
  return `${scope?.month ?? day}:${intent?.key ?? kind}`;
}

/** More are those of single records. */
const mostReasons = 3;

const rootOf = (target: string | undefined) => target?.split("#")[0];

function read(event: ActivityEvent): Read {
  const { typology, title, done, detail, target, reasons } = event;
  const named = [title, done, detail, target].join(" ");
  return {
    event,
    scope: fiscalScopeOf([named, ...reasons.filter(speaksOfReturn)].join(" ")),
    intent: intentOf(typology, [named, ...reasons].join(" ")),
  };
}

function toEpisode(key: string, members: readonly Read[]) {
  // Answers and undone changes leave the order alone, or a click would meet another row.
  const needsCare = ({ effects, tone }: ActivityEvent) =>
    tone === "critical" || tone === "warning" || effects.some(isQuestion);
  const rankOf = (event: ActivityEvent) =>
    typologyRank(event.typology) - (needsCare(event) ? 100 : 0);
  const events = members
    .map(({ event }) => event)
    .sort((one, other) => rankOf(one) - rankOf(other));
  const [intent] = members.flatMap((member) => member.intent ?? []);
  const scopes = members.flatMap((member) => member.scope ?? []);
  const scope = scopes.find(({ form }) => form === "CA3") ?? scopes[0];
  const reasons = [...new Set(events.flatMap((event) => event.reasons))];
  const targets = new Set(events.map(({ target }) => rootOf(target)));
  const [target] = targets;
  const title = intent?.label ?? titleOf(events, scope);
  const isUndone = events.every((event) => event.isUndone);
  const tone = isUndone ? "neutral" : toneOf(events, isOpen);
  return {
    key,
    title,
    scope,
    tone,
    events,
    reasons: reasons.length > mostReasons ? [] : reasons,
    day: scope ? undefined : events[0]?.day,
    summary: summaryOf(title, events, tone),
    typology: events[0]?.typology ?? "documents",
    target: targets.size === 1 ? target : undefined,
    weight: tones.indexOf(toneOf(events, isQuestion)) * 100 + (intent?.rank ?? 90),
  };
}

const isQuestion = ({ kind }: ActivityEffect) => kind === "added";
export const isOpen = (effect: ActivityEffect) => isQuestion(effect) && !effect.isAnswered;

function toneOf(events: readonly ActivityEvent[], asks: typeof isOpen): ActivityTone {
  const all = events.map(({ tone, effects }) =>
    tone !== "critical" && effects.some(asks) ? "warning" : tone,
  );
  return tones.find((tone) => all.includes(tone)) ?? "neutral";
}

function titleOf(events: readonly ActivityEvent[], scope: FiscalScope | undefined): string {
  const [first, ...others] = events;
  if (!first) return "";
  // The scope stands above it with the name of the return.
  if (others.length === 0)
    return scope && first.typology === "declarations" ? first.done : first.title;
  if (namesOf(events)[0] === first.title && others.every(({ title }) => title === first.title))
    return first.title;
  const titles = new Set(events.map(({ typology }) => typologies[typology].together));
  if (titles.size === 1) return typologies[first.typology].together;
  return titles.has(typologies.declarations.together)
    ? typologies.declarations.together
    : "Dossier comptable traité";
}

const bookkeeping =
  /^(?:od\b|reglement cca\b|dette compte courant|transfert interne|tva (?:collectee|deductible) autoliquidation)/;

/** What tells more than the kind of a record. */
const namesOf = (events: readonly ActivityEvent[]) => [
  ...new Set(
    events
      .map(({ title }) => title)
      .filter((name) => isName(name) && !isNatureOnly(name) && !bookkeeping.test(plain(name))),
  ),
];

const mostParts = 4;

function summaryOf(title: string, events: readonly ActivityEvent[], tone: ActivityTone): string {
  const [first, ...others] = events;
  const kinds = groupBy(events, ({ typology }) => typology);
  // Of one kind their number stands beside the title.
  const counts = [...kinds].map(([kind, { length }]) => {
    const { subject, subjects }: Typology = typologies[kind as ActivityTypology];
    return kinds.size > 1 && counted(length, subject, subjects);
  });
  const parts =
    others.length === 0
      ? [first?.title, first?.done, first?.detail].filter((part) => part !== title)
      : [
          ...namesOf(events)
            .filter((name) => name !== title)
            .slice(0, 2),
          ...counts,
        ];
  // How it ended is what nobody may miss.
  return joinParts([...parts.slice(0, mostParts - 1), outcomeOf(events, tone)]) ?? "";
}

function outcomeOf(events: readonly ActivityEvent[], tone: ActivityTone) {
  const effects = events.flatMap((event) => event.effects);
  const open = effects.filter(isOpen).length;
  const resolved = effects.filter(({ kind }) => kind === "resolved").length;
  // Of a single one its row says so.
  if (events.every(({ isUndone }) => isUndone)) return events.length > 1 && "tout est annulé";
  if (tone === "critical") return "point bloquant";
  if (open > 0) return `${counted(open, "point")} à vérifier`;
  if (resolved > 0) return counted(resolved, "blocage résolu");
  if (tone === "warning") return "à vérifier";
  return tone === "success" && "mise à jour effectuée";
}
