-- Where a file lay before: tabs and texts may still name that place.
CREATE INDEX ON audit_change ((before ->> 'storage_url')) WHERE table_name = 'source_file';

-- Photos of phones and scanners are pictures too.
UPDATE source_file SET type = 'IMAGE', mime_type = 'image/' || CASE
    WHEN filename ~* 'tiff?$' THEN 'tiff' ELSE lower(substring(filename FROM '\w+$')) END
WHERE type = 'OTHER' AND filename ~* '\.(hei[cf]|tiff?|gif|bmp)$';
