CREATE FUNCTION guard_entry() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  exercise public.period;
  place CONSTANT text[] := '{exercise_id,ecriture_num,updated_at}';
BEGIN
  -- A calendar that is put right takes its entries along, approved ones too: guard_entry_exercise looks
  -- at them once all of it stands.
  IF TG_OP = 'UPDATE' AND NEW.exercise_id <> OLD.exercise_id
      AND to_jsonb(NEW) - place = to_jsonb(OLD) - place AND NOT EXISTS (
        SELECT FROM public.period WHERE id IN (OLD.exercise_id, NEW.exercise_id) AND stage = 'closed') THEN
    RETURN NEW;
  END IF;
  IF TG_OP <> 'INSERT' AND OLD.decision = 'APPROVED' THEN
    RAISE 'approved_entries_immutable : une écriture validée ne peut plus être modifiée.';
  END IF;
  IF TG_OP = 'DELETE' THEN
    RETURN OLD;
  END IF;
  IF NEW.decision = 'APPROVED' AND (TG_OP = 'INSERT' OR OLD.decision <> 'PENDING') THEN
    RAISE 'Une écriture doit être en attente avant d’être validée.';
  END IF;

  SELECT * INTO exercise FROM public.period
  WHERE id = NEW.exercise_id AND type = 'EXERCICE'
    AND NEW.entry_date BETWEEN start_date AND end_date;
  IF exercise.id IS NULL THEN
    RAISE 'La date de l’écriture (%) n’est pas dans l’exercice indiqué.',
      to_char(NEW.entry_date, 'DD/MM/YYYY');
  END IF;
  IF exercise.stage = 'closed' AND (TG_OP = 'INSERT' OR NEW.decision = 'APPROVED'
      OR OLD.exercise_id <> NEW.exercise_id) THEN
    RAISE 'L’exercice est clôturé : aucune écriture ne peut y être ajoutée.';
  END IF;
  RETURN NEW;
END $$;

CREATE TRIGGER guard_entry BEFORE INSERT OR UPDATE OR DELETE ON journal_entry_header
  FOR EACH ROW EXECUTE FUNCTION guard_entry();

CREATE FUNCTION guard_entry_exercise() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  outside date;
BEGIN
  IF TG_TABLE_NAME = 'period' THEN
    SELECT min(entry_date) INTO outside FROM public.journal_entry_header
    JOIN public.period exercise ON exercise.id = exercise_id
    WHERE exercise_id = NEW.id AND entry_date NOT BETWEEN start_date AND end_date;
  ELSE
    SELECT entry_date INTO outside FROM public.journal_entry_header header
    JOIN public.period exercise ON exercise.id = exercise_id
    WHERE header.id = NEW.id AND entry_date NOT BETWEEN start_date AND end_date;
  END IF;
  IF outside IS NOT NULL THEN
    RAISE 'L’écriture du % n’est plus dans son exercice.', to_char(outside, 'DD/MM/YYYY');
  END IF;
  RETURN NULL;
END $$;

CREATE CONSTRAINT TRIGGER guard_entry_exercise AFTER UPDATE OF exercise_id ON journal_entry_header
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW
  WHEN (NEW.exercise_id <> OLD.exercise_id) EXECUTE FUNCTION guard_entry_exercise();
CREATE CONSTRAINT TRIGGER guard_entry_exercise AFTER UPDATE OF start_date, end_date ON period
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_exercise();

CREATE FUNCTION guard_entry_line() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  IF EXISTS (SELECT FROM public.journal_entry_header
             WHERE decision = 'APPROVED' AND id IN (OLD.header_id, NEW.header_id)) THEN
    RAISE 'approved_entries_immutable : une écriture validée ne peut plus être modifiée.';
  END IF;
  RETURN coalesce(NEW, OLD);
END $$;

CREATE TRIGGER guard_entry_line BEFORE INSERT OR UPDATE OR DELETE ON journal_entry_line
  FOR EACH ROW EXECUTE FUNCTION guard_entry_line();

CREATE FUNCTION guard_entry_balance() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  entry record;
BEGIN
  FOR entry IN
    SELECT h.label, h.total_debit, count(l.id) AS lines,
      coalesce(sum(l.debit), 0) AS debit, coalesce(sum(l.credit), 0) AS credit
    FROM public.journal_entry_header h
    LEFT JOIN public.journal_entry_line l ON l.header_id = h.id
    WHERE h.id = to_jsonb(coalesce(NEW, OLD)) ->> TG_ARGV[0]
    GROUP BY h.id
  LOOP
    IF entry.lines < 2 THEN
      RAISE 'L’écriture « % » doit avoir au moins deux lignes.', entry.label;
    END IF;
    IF entry.debit <> entry.credit OR entry.debit <> entry.total_debit THEN
      RAISE 'L’écriture « % » n’est pas équilibrée : débit %, crédit %, total annoncé %.',
        entry.label, entry.debit, entry.credit, entry.total_debit;
    END IF;
  END LOOP;
  RETURN NULL;
END $$;

-- At the end of the transaction: an entry is written line by line.
CREATE CONSTRAINT TRIGGER guard_entry_balance AFTER INSERT OR UPDATE ON journal_entry_header
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_balance('id');
CREATE CONSTRAINT TRIGGER guard_entry_balance AFTER INSERT OR UPDATE OR DELETE ON journal_entry_line
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_balance('header_id');
