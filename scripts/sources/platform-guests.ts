import { addDays } from "../../platform/accounting/records/days";
import { firms, people } from "./parties";
import type { Shop } from "./shop";

/**
 * Guests whom a platform sent paid there, and some want the house's own invoice ("réglé via …"). A hotel's program counts
 * their nights too; a guest house has none, and bills everybody.
 */
export function platformGuests(house: "hotel" | "guest house") {
  return (shop: Shop): void => {
    const { chance, company } = shop;
    const platform = chance.oneOf(["Booking.com", "Nuitalis"]);
    const till = house === "hotel" ? shop.till("all", { closes: "month" }) : undefined;
    const statement = shop.statement("Relevé", `${platform}, relevé mensuel des réservations`, {
      kind: "platform",
      service: platform,
      hasVat: chance.happens(50),
      isPlatform: true,
    });
    for (const month of company.months) {
      for (const _ of shop.times(6, 10)) {
        const day = shop.dayIn(month);
        const isSent = chance.happens(50);
        const amount = shop.price(70, 340);
        const sale = shop.sell({ day, amount, way: isSent ? "elsewhere" : "card" });
        if (till) shop.tell(till, sale);
        if (isSent) {
          shop.tell(statement, sale);
          shop.paidThrough(platform, sale);
        } else shop.paidByCard(sale);
        if (!till || chance.happens(50)) {
          const says = isSent ? `réglé via ${platform}` : "payé par carte";
          shop.bill(chance.oneOf(people), [sale], { day, says });
        }
      }
      if (till) continue;
      // A firm pays by transfer.
      const day = shop.dayIn(month);
      const party = chance.oneOf(firms);
      const paid = addDays(day, chance.between(10, 32));
      const sale = shop.sell({ day, amount: shop.price(90, 380), way: "transfer", paid });
      shop.bill(party, [sale], { day, term: 30 });
      shop.transferred(party, paid, [sale]);
    }
  };
}
