-- What every new company database holds. Programs work only with the version and build that stand here.
INSERT INTO control (Version, Terminal_W32_Build) VALUES ('202407', 684);
