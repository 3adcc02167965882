-- An insurer pays the garage for the company: no movement of its own shows that.
ALTER TABLE reconciliation_group DROP CONSTRAINT reconciliation_group_source_kind_check,
  ADD CONSTRAINT reconciliation_group_source_kind_check
    CHECK (source_kind IN ('BANK', 'CASH', 'CCA', 'INSURER'));
