/*
 * Lists the kinds of shops that a story can be about, each pairing what is sold and its VAT rate
 * with a function that sells for all months of a Shop. A story takes the entry at its number
 * modulo the length of the list, so 500 gives index 5, the vet, out of fifteen. Adding, removing
 * or moving an entry therefore changes which shop many numbers tell of. Some sell functions are
 * used as they are, others are made here by a call that fixes names or a variant.
 */
import { appointments, depositsAtDesk, wholeStays } from "./paid-ahead";
import { platformGuests } from "./platform-guests";
import { regulars } from "./regulars";
import type { Goods, Shop } from "./shop";
import {
  allApart,
  instalments,
  listOfReceipts,
  oneBank,
  ordersAndPayments,
  terminals,
} from "./two-that-add-up";

export interface Kind extends Goods {
  /**
   * Becomes the kind of the story that is told with this entry.
   */
  readonly kind: string;
  /** Three, unless it takes longer until what is special about it shows. */
  readonly months?: number;
  /** Lets it sell for all of its months. */
  readonly sell: (shop: Shop) => void;
}

/**
 * These three are spread into several entries, so a change here reaches each kind that shares
 * them. An entry's own fields come after the spread.
 */
const gifts: Goods = { sells: "goods", what: "Décoration", rate: 20 };
const glasses: Goods = { sells: "goods", what: "Équipement optique", rate: 20 };
const stays: Goods = { sells: "services", what: "Séjour", rate: 10 };

/** As careful owners are, who bring all that their programs and banks send. */
export const kinds: readonly [Kind, ...Kind[]] = [
  { ...gifts, kind: "shop, terminals’ statements", sell: terminals },
  { ...glasses, kind: "optician, instalments", sell: instalments },
  { ...gifts, kind: "shop, terminal and web of one bank", sell: oneBank },
  { ...gifts, kind: "web shop, orders and payments", sell: ordersAndPayments },
  { ...gifts, kind: "shop, web and marketplace apart", sell: allApart },
  {
    kind: "vet, list of what was paid",
    sells: "services",
    what: "Consultation",
    rate: 20,
    sell: listOfReceipts(
      ["Encaissements", "Journal des encaissements"],
      ["Ferme des Aulnes", "Élevage Kerdreux"],
    ),
  },
  {
    kind: "driving school, list of what was paid",
    sells: "services",
    what: "Formation à la conduite",
    rate: 20,
    sell: listOfReceipts(["Recettes", "Liste des recettes"], ["Fonds Formation Avenir"]),
  },
  {
    kind: "beauty room, paid ahead online",
    sells: "services",
    what: "Soin",
    rate: 20,
    sell: appointments,
  },
  { ...glasses, kind: "optician, deposits billed", sell: depositsAtDesk(true) },
  {
    kind: "furniture, deposits not billed",
    sells: "goods",
    what: "Canapé",
    rate: 20,
    sell: depositsAtDesk(false),
  },
  { ...stays, kind: "hotel, whole stays in its till", sell: wholeStays },
  {
    kind: "florist, firms with one sum",
    sells: "goods",
    what: "Fleurs",
    rate: 10,
    months: 5,
    sell: regulars("all"),
  },
  {
    kind: "garage, firms with one sum",
    sells: "services",
    what: "Entretien du véhicule",
    rate: 20,
    months: 5,
    sell: regulars("paid"),
  },
  { ...stays, kind: "hotel, platform’s guests billed", sell: platformGuests("hotel") },
  { ...stays, kind: "guest house, platform’s guests billed", sell: platformGuests("guest house") },
];
