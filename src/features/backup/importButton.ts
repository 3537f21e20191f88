/** An address that names it leads to the button that imports a backup. */
export const IMPORT_BACKUP_ID = "import-backup";
