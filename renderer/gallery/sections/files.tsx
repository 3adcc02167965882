import { createSignal, Show } from "solid-js";
import { File } from "../../viewers/file/file";
import type { SelectedLineRange } from "../../viewers/lines/selected-lines";
import type { Section } from "../section";
import "./files.css";

const rules = `# Consignes pour la tenue des comptes

## Achats

- Les factures des Moulins de Kerouzic vont au compte 601100, sauf la livraison, qui va au 624100.
- Le beurre, les œufs et les laitages vont au compte 601200.
- Un achat de moins de 500,00 € HT reste une charge, même s’il dure plusieurs années.

## Ventes

- Le pain et la pâtisserie à emporter sont à 5,5 %, ce qui se mange sur place à 10 %.
- Les boissons alcoolisées sont toujours à 20 %.
- Les ventes de la journée se saisissent en une écriture par taux, à partir du ticket Z.

## Fournisseurs à surveiller

- Kerouzic : deux factures en double cet été, comparer le numéro avant d’enregistrer.
- Laiterie du Léguer : avoirs à demander quand une livraison est incomplète.
`;
const changed = rules
  .replace(", sauf la livraison, qui va au 624100", ", livraison comprise")
  .replace("compte 601200.\n", "compte 601200.\n- Les emballages vont au compte 602600.\n");

const entries = (count: number, mark = (_line: number) => "") =>
  Array.from(
    { length: count },
    (_, line) => `${line + 1};2026-11-24;601100;Moulins de Kerouzic;${line * 3},50${mark(line)}\n`,
  ).join("");

function Files() {
  const [selected, setSelected] = createSignal<SelectedLineRange | null>(null);
  const [long, setLong] = createSignal<"text" | "diff">();
  return (
    <>
      <h2>Text</h2>
      <div class="files-pane">
        <File
          mode="text"
          file={{ name: "consignes-comptables.md", contents: rules }}
          enableLineSelection
          selectedLines={selected()}
          onLineSelectionEnd={setSelected}
          commentedLines={[{ start: 5, end: 6 }]}
        />
      </div>
      <h2>Changes, side by side</h2>
      <div class="files-pane">
        <File
          mode="diff"
          diffStyle="split"
          before={{ name: "consignes-comptables.md", contents: rules }}
          after={{ name: "consignes-comptables.md", contents: changed }}
        />
      </div>
      <h2>Long ones</h2>
      <button type="button" class="tolvo-canon-btn" onClick={() => setLong("text")}>
        50,000 lines
      </button>{" "}
      <button type="button" class="tolvo-canon-btn" onClick={() => setLong("diff")}>
        A diff of 10,000
      </button>
      <div class="files-pane" id="long-file">
        <Show when={long() === "text"}>
          <File
            mode="text"
            file={{ name: "ecritures.csv", contents: entries(50_000) }}
            enableLineSelection
          />
        </Show>
        <Show when={long() === "diff"}>
          <File
            mode="diff"
            before={{ name: "ecritures.csv", contents: entries(10_000) }}
            after={{
              name: "ecritures.csv",
              contents: entries(10_000, (line) => (line % 40 < 8 ? " €" : "")),
            }}
            enableLineSelection
          />
        </Show>
      </div>
    </>
  );
}

export default { title: "Files", component: Files } satisfies Section;
