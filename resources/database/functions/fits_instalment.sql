-- What a lease or another contract names without VAT is paid with it, and grows with its index.
CREATE FUNCTION fits_instalment(paid numeric, due numeric) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT paid BETWEEN due * 0.95 AND due * 1.3
$$;
