/*
 * Shows the region around the session composer in seven situations, from a bare dock to a blocking
 * permission request. Fixed data is wrapped in accessor functions to make up the state the region
 * reads, and each scene overrides only the parts it needs. Every scene opens a session page of its
 * own in a host element and renders the region with a still prompt card inside it. The page is
 * opened after mount and closed on cleanup.
 */
import { type JSX, onCleanup, onMount } from "solid-js";
import type {
  PermissionRequest,
  QuestionRequest,
  Todo,
} from "../../../platform/agent-server/client";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { SessionComposerRegion } from "../../timeline/docks/composer-region";
import type { SessionComposerState } from "../../timeline/docks/composer-state";
import { madeSession, openSessionPage } from "../../timeline/testing/session-page";
import type { Section } from "../section";
import "./canon.css";
import "./docks.css";

const permission: PermissionRequest = {
  id: "per",
  sessionID: "ses",
  permission: "external_directory",
  patterns: ["/home/maelle/Documents/Boulangerie/Factures fournisseurs/2026/octobre/*"],
};

/**
 * The first question leaves multiple out and the second sets it, so both kinds of choice are there
 * to step through.
 */
const question: QuestionRequest = {
  id: "que",
  sessionID: "ses",
  questions: [
    {
      question: "Que représente le virement de 5 000,00 € reçu de Maëlle Kerouédan le 12 octobre ?",
      options: [
        {
          label: "Un apport en compte courant d’associé",
          description: "Compte 455, sans TVA. Remboursable à tout moment.",
        },
        {
          label: "Une augmentation de capital",
          description: "Demande un acte et une annonce légale.",
        },
        { label: "Le règlement d’une vente", description: "TVA à déclarer en octobre." },
      ],
    },
    {
      question: "Quelles factures du Moulin de Pont-Aven sont payées ?",
      options: [{ label: "N° 2026-1043, 1 284,60 €" }, { label: "N° 2026-0987, 1 102,15 €" }],
      multiple: true,
    },
  ],
};

const todos = [
  ["Lire les 31 tickets Z de Bénodet", "completed"],
  ["Rapprocher les remises de carte du relevé d’octobre", "completed"],
  [
    "Enregistrer la facture du Moulin de Pont-Aven et la TVA déductible sur le pétrin",
    "in_progress",
  ],
  ["Calculer la TVA d’octobre", "pending"],
  ["Préparer la déclaration CA3", "pending"],
].map(([content = "", status], index) => ({ id: `${index}`, content, status }) as Todo);

const nothing: SessionComposerState = {
  blocked: () => false,
  questionRequest: () => undefined,
  permissionRequest: () => undefined,
  permissionResponding: () => false,
  decide: async () => {},
  todos: () => [],
  hasPlan: () => false,
};
const planning = { ...nothing, todos: () => todos, hasPlan: () => true };

const dock = {
  workflow: () => ({ actionCount: 4 }),
  changeCount: () => 12,
  declarationCount: () => 1,
};
const takenBack = [
  { id: "a", text: "Passe la facture du four en charge d’entretien et non en immobilisation" },
  { id: "b", text: "Et amortis le pétrin sur 5 ans" },
];
const waiting = [{ id: "a", text: "Ensuite, relance les clients en retard de plus de 30 jours" }];

const Prompt = () => (
  <div class="tolvo-canon-input-card canon-composer">
    Demandez à Tolvo…
    <div class="tolvo-canon-input-toolbar">
      <TolvoIconButton icon="plus" aria-label="Ajouter" />
      <button type="button" class="tolvo-canon-send" aria-label="Envoyer" disabled>
        <OutlineIcon name="arrow-up" />
      </button>
    </div>
  </div>
);

/**
 * Takes its optional fields from the region's own props, so a scene can be spread straight onto
 * it. name and isChild are for the frame around it.
 */
interface RegionScene extends Partial<Parameters<typeof SessionComposerRegion>[0]> {
  name: string;
  isChild?: boolean;
}

/**
 * A scene that asks something sets blocked along with its request, since blocked is a separate
 * accessor and would otherwise stay false. Handlers are empty, so pressing a button leaves the
 * sample data unchanged.
 */
const scenes: readonly RegionScene[] = [
  { name: "What a company’s session leaves to do", tolvoDock: dock },
  { name: "The agent’s plan", state: planning, tolvoDock: dock },
  {
    name: "Permission",
    state: { ...nothing, blocked: () => true, permissionRequest: () => permission },
  },
  { name: "Question", state: { ...nothing, blocked: () => true, questionRequest: () => question } },
  {
    name: "Messages taken back",
    tolvoDock: dock,
    revert: { items: takenBack, onRestore: () => {} },
  },
  {
    name: "Messages that wait",
    followup: { items: waiting, onSend: () => {}, onEdit: () => {} },
  },
  { name: "In a sub-agent’s session", isChild: true },
];

function Scene(props: { name: string; isChild?: boolean | undefined; children: JSX.Element }) {
  let host: HTMLDivElement | undefined;
  // Waits for mount because the ref to host is assigned only once the elements have been created.
  onMount(() => {
    if (!host) return;
    const parent = madeSession({ id: "ses_parent" });
    // A child scene needs both sessions: the child, which points to "ses_parent" by parentID, and
    // that parent itself. The child comes first in the list.
    const sessions = props.isChild
      ? [madeSession({ parentID: parent.id }), parent]
      : [madeSession()];
    // children is a getter in Solid, so reading it inside the callback creates the region there,
    // when the page asks for it, and not earlier in Scene.
    const opened = openSessionPage({ host, sessions }, () => props.children);
    // Opening is asynchronous. Going through the promise closes the page even when the scene is
    // removed before opening has finished.
    onCleanup(() => void opened.then(({ close }) => close()));
  });
  return (
    <figure>
      <figcaption>{props.name}</figcaption>
      <div ref={host} class="docks-scene" />
    </figure>
  );
}

/**
 * The spread comes after state={nothing}, so a scene with its own state replaces the idle one, and
 * a scene without keeps it.
 */
const Docks = () => (
  <div class="docks-scenes">
    {scenes.map((scene) => (
      <Scene name={scene.name} isChild={scene.isChild}>
        <SessionComposerRegion state={nothing} ready {...scene}>
          <Prompt />
        </SessionComposerRegion>
      </Scene>
    ))}
  </div>
);

export default { title: "Docks", component: Docks } satisfies Section;
