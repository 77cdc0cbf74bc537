import './interpretSchemas';
