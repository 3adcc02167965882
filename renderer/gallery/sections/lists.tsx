/*
 * Shows the kit's List in its main situations: grouped, very long, with dividers and an extra row,
 * empty, without matches, loading and without a search field. The rows are generated by
 * arithmetic, so the page looks the same on each load. A shared wrapper supplies the defaults, and
 * each example overrides just the props it is about.
 */
import { createSignal, type JSX } from "solid-js";
import { Button } from "../../kit/button/button";
import { Icon } from "../../kit/icons/icon";
import { List, type ListProps } from "../../kit/list/list";
import type { Section } from "../section";
import "./lists.css";

/**
 * The amount is already formatted text, so the list's filter on "amount" works with what the
 * reader sees, not with a number.
 */
interface Piece {
  id: string;
  name: string;
  amount: string;
  month: string;
}

const suppliers = [
  "EDF Entreprises",
  "Orange Business",
  "Société nouvelle d’imprimerie et de façonnage du Val-de-Marne",
  "Papeterie Martin",
  "Assurances Générales",
  "La Poste",
];
const months = ["Novembre 2026", "Octobre 2026", "Septembre 2026"];
const euros = new Intl.NumberFormat("fr-FR", { style: "currency", currency: "EUR" });

/**
 * Builds rows that vary but never change between runs. Multiplying by 7919 and taking the
 * remainder scatters the amounts between 12.50 and 2,512.49 euros: index 0 gives 12.50 and index 1
 * gives 79.19 + 12.50 = 91.69. Months come in equal consecutive blocks, so with 9 rows the indexes
 * 0 to 2 fall in the first month, 3 to 5 in the second and 6 to 8 in the third.
 */
const pieces = (count: number): Piece[] =>
  Array.from({ length: count }, (_, index) => ({
    id: String(index),
    name: `${suppliers[index % suppliers.length]} · F-${String(index + 1).padStart(4, "0")}`,
    amount: euros.format(((index * 7919) % 250_000) / 100 + 12.5),
    month: months[Math.floor((index * months.length) / count)] ?? "",
  }));
const few = pieces(9);
const many = pieces(10_000);

/**
 * The props are spread after the defaults, so an example can replace the items, the search field
 * or even the selection. Moving the spread up would let the defaults win.
 */
function Pieces(props: Partial<ListProps<Piece>> & { title: string }) {
  // Each example keeps its own selection. It starts on the third row, which carries the longest
  // supplier name.
  const [current, setCurrent] = createSignal<Piece | undefined>(few[2]);
  return (
    <figure>
      <div class="lists-frame">
        <List
          items={few}
          key={({ id }) => id}
          filterKeys={["name", "amount"]}
          search={{ placeholder: "Rechercher une pièce" }}
          current={current()}
          onSelect={setCurrent}
          {...props}
        >
          {(piece) => (
            <>
              <Icon name="file-text" size="small" />
              <span class="lists-name">{piece.name}</span>
              <span class="lists-amount tabular-nums">{piece.amount}</span>
            </>
          )}
        </List>
      </div>
      <figcaption>{props.title}</figcaption>
    </figure>
  );
}

const addRow = (): JSX.Element => (
  <Button variant="ghost" icon="plus-small">
    Ajouter une pièce
  </Button>
);

/**
 * The loading example passes a promise that never settles, which holds the list in its waiting
 * state for as long as the page is open.
 */
function Lists() {
  return (
    <div class="gallery-row">
      <Pieces title="In groups" groupBy={({ month }) => month} />
      <Pieces title="10,000 rows" items={many} groupBy={({ month }) => month} />
      <Pieces
        title="Dividers, an icon on the active row, a row to add"
        divider
        activeIcon="plus-small"
        add={{ render: addRow }}
      />
      <Pieces title="Empty" items={[]} />
      <Pieces title="Nothing found" filter="zzz" />
      <Pieces title="Loading" items={new Promise(() => {})} />
      <Pieces title="Without a search field" search={false} />
    </div>
  );
}

export default { title: "Lists", component: Lists } satisfies Section;
