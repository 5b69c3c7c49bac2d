-- What every new central directory holds: the test entries of the registration pages.
INSERT INTO dico (Id) VALUES ('TEST');
INSERT INTO quot (Id, Id_part) VALUES (1, 'TEST');
ALTER TABLE quot AUTO_INCREMENT = 6;
ALTER TABLE tari AUTO_INCREMENT = 71;
