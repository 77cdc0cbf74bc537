document.title = 'Orbelo';
