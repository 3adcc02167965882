-- Figures of the law, in euros or percent, each with the day from which it holds: a change is one more row. What has
-- a period is judged by the figures of its last day, a piece by those of its own. What holds for longer than books
-- go back begins with '-infinity'; a limit of 'infinity' is none, and one of 0 ends what it is for.
INSERT INTO ref_law (name, valid_from, value) VALUES
  -- Corporate tax: both rates, the profit of twelve months that bears the reduced one, and the tax up to which no
  -- instalments are due.
  ('corporate_tax', '-infinity', 25),
  ('reduced_corporate_tax', '-infinity', 15),
  ('reduced_corporate_tax_profit', '-infinity', 42500),
  ('corporate_tax_instalments', '-infinity', 3000),
  -- What is due on the tax above the second one.
  ('social_contribution', '-infinity', 3.3),
  ('social_contribution_tax', '-infinity', 763000),
  -- Due on rents without VAT.
  ('rents_contribution', '-infinity', 2.5),
  -- Up to this profit former losses are taken off in full, and half above.
  ('losses_in_full', '-infinity', 1000000),
  -- The part of a subsidiary's dividends that bears no tax.
  ('subsidiary_dividends', '-infinity', 95),
  -- The part of a gift to an association that comes off the tax, and the gifts of a year for which it does.
  ('donations', '-infinity', 60),
  ('donations_limit', '-infinity', 20000),

  -- VAT of a year from which instalments are due, and credits from which they are paid back: in the course of a year,
  -- and at its end.
  ('vat_instalments', '-infinity', 1000),
  ('vat_refund', '-infinity', 760),
  ('vat_refund_at_end', '-infinity', 150),

  -- Sales of a year up to which a regime is open, and services among them.
  ('franchise_sales', '-infinity', 85000),
  ('franchise_services', '-infinity', 37500),
  -- Beyond these the franchise ends on that very day.
  ('franchise_sales_at_once', '-infinity', 93500),
  ('franchise_services_at_once', '-infinity', 41250),
  ('micro_sales', '-infinity', 188700),
  ('micro_sales', '2026-01-01', 203100),
  ('micro_services', '-infinity', 77700),
  ('micro_services', '2026-01-01', 83600),
  ('simplified_return_sales', '-infinity', 840000),
  ('simplified_return_sales', '2026-01-01', 945000),
  ('simplified_return_services', '-infinity', 254000),
  ('simplified_return_services', '2026-01-01', 286000),
  ('simplified_vat_sales', '-infinity', 840000),
  ('simplified_vat_sales', '2026-01-01', 945000),
  ('simplified_vat_sales', '2027-01-01', 0),
  ('simplified_vat_services', '-infinity', 254000),
  ('simplified_vat_services', '2026-01-01', 286000),
  ('quarterly_vat_sales', '-infinity', 'infinity'),
  ('quarterly_vat_sales', '2027-01-01', 1000000),
  -- Above these the annual return has its table of value added.
  ('value_added_sales', '-infinity', 152500),

  -- Fees paid to one recipient in a year, with VAT: what is above has to be declared.
  ('undeclared_fees', '-infinity', 1200),
  ('undeclared_fees', '2024-01-01', 2400),
  -- Up to this price without VAT equipment counts as a charge, unless the company has set its own limit.
  ('small_equipment', '-infinity', 500),
  -- Of a meal alone counts what lies between these; of a gift up to this price the VAT comes back.
  ('meal_at_home', '-infinity', 5.45),
  ('meal_limit', '-infinity', 21.10),
  ('gift_with_vat', '-infinity', 73),
  -- The part of the VAT on a car's petrol and diesel that comes back.
  ('car_fuel_vat', '-infinity', 80);
