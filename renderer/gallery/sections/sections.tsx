/*
 * Shows the section kit as an accounting piece would use it: a card of labelled rows, an editable
 * table of lines, and two cards that differ in tone. Piece and Lines each keep their own signal,
 * so choosing a role does not touch the lines. Table edits come back as callbacks that replace the
 * array of lines, from which both the count and the rows are read.
 */
import { createSignal } from "solid-js";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { SectionFlexTable } from "../../kit/section/flex-table";
import {
  SectionActionBar,
  SectionBody,
  SectionCard,
  SectionHeader,
  SectionLabel,
  SectionRow,
} from "../../kit/section/section";
import { StaticSelectControl } from "../../kit/section/static-select";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Section } from "../section";
import "./canon.css";

/**
 * Without as const, key and align would widen to string and lose their literal types.
 */
const columns = [
  { key: "account", label: "Compte", required: true },
  { key: "debit", label: "Débit", align: "right", width: "120px" },
] as const;

const roles = [
  { value: "SUPPLIER", label: "Fournisseur" },
  { value: "CLIENT", label: "Client" },
];

function Piece() {
  const [role, setRole] = createSignal<string | null>("SUPPLIER");
  return (
    <SectionCard>
      <SectionHeader>Laiterie du Léguer</SectionHeader>
      <SectionBody>
        <SectionRow label="SIREN" value="123456782" mono />
        <SectionRow label="Adresse" value="" />
        <SectionRow label="Rôle" required>
          <StaticSelectControl
            aria-label="Rôle"
            options={roles}
            value={role()}
            onChange={setRole}
          />
        </SectionRow>
        <SectionRow label="N° facture" messages={["Champ obligatoire"]}>
          <TolvoTextInput aria-label="N° facture" data-invalid="true" />
        </SectionRow>
      </SectionBody>
    </SectionCard>
  );
}

function Lines() {
  // Each line is a pair, account first and debit second. The amounts are text and are never summed
  // here: 120,00 + 24,00 + 0,01 gives the 144,01 that renderFooter writes as a literal, so the two
  // must be changed together.
  const [lines, setLines] = createSignal([
    ["606300", "120,00"],
    ["445660", "24,00"],
    ["658000", "0,01"],
  ]);
  // A cell finds its text by column: "account" reads place 0 of the pair, the other column place
  // 1. Removal goes by position and not by content, because two added lines hold the same values.
  return (
    <div>
      <SectionLabel
        title="Lignes"
        count={lines().length}
        onAdd={() => setLines([...lines(), ["—", "0,00"]])}
      />
      <SectionFlexTable
        columns={columns}
        rows={lines()}
        minRows={2}
        renderCell={({ key }, line) => line()[key === "account" ? 0 : 1]}
        renderFooter={({ key }) => (key === "account" ? "Total" : "144,01")}
        onRemove={(position) => setLines(lines().filter((_, place) => place !== position))}
      />
      <SectionActionBar
        left={<TolvoButton variant="ghost">Ignorer</TolvoButton>}
        right={<TolvoButton variant="primary">Valider</TolvoButton>}
      />
    </div>
  );
}

/**
 * The two amounts differ by 10,00 € on purpose of the display: a total of 130,00 against lines of
 * 120,00. Both tones get the same text, so the tone is the one difference between the cards.
 */
const Asking = (props: { tone: "critical" | "warning" }) => (
  <SectionCard tone={props.tone}>
    <SectionBody>
      <SectionRow label="Total TTC" value="130,00 €" />
      <SectionRow label="Somme des lignes" value="120,00 €" />
    </SectionBody>
  </SectionCard>
);

const Sections = () => (
  <>
    <h2>What a piece says, and its lines</h2>
    <div class="canon-columns">
      <Piece />
      <Lines />
    </div>
    <h2>Something is wrong, something is to check</h2>
    <div class="canon-columns">
      <Asking tone="critical" />
      <Asking tone="warning" />
    </div>
  </>
);

export default { title: "Sections of a piece", component: Sections } satisfies Section;
