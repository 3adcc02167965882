import { Markdown } from "../../message/markdown/markdown";
import { MarkedProvider } from "../../viewers/markdown/context";
import type { Section } from "../section";

const answer = `La TVA d’octobre est prête : **1 172 € à payer avant le 21 novembre**.

| TVA d’octobre 2026 | Base HT | TVA |
|---|---:|---:|
| Pains et pâtisseries à emporter, 5,5 % | 38 412,73 | 2 112,70 |
| Consommation sur place, 10 % | 6 284,09 | 628,41 |
| Boissons alcoolisées et épicerie, 20 % | 1 147,50 | 229,50 |
| Déductible sur achats et services | | -1 386,24 |
| Déductible sur immobilisations (pétrin) | 2 060,00 | -412,00 |
| **À payer** | | **1 172,37** |

Deux points restent ouverts :

- La [facture n° 2026-1043 du Moulin de Pont-Aven](/pieces/moulin-de-pont-aven 2026-1043.pdf) (1 284,60 €) n’a pas encore de règlement en banque.
- Le ticket Z du samedi 17 octobre est illisible. J’ai repris le total de la remise de carte, 1 906,35 €.
`;

function Conversation() {
  return (
    <MarkedProvider>
      <div style={{ width: "656px" }}>
        <Markdown text={answer} />
      </div>
    </MarkedProvider>
  );
}

export default { title: "Conversation", component: Conversation } satisfies Section;
