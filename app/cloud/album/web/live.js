'use strict';
// Shows what meta.json beside this page lists, and looks for more: every few seconds while the session is being shot, then
// once a minute, since painted prints come when their guest has gone.
(() => {
    const pause = 5000, longPause = 60000;
    const data = JSON.parse(document.getElementById('data').textContent);
    const [badge, title, subtitle, count, content] =
        ['badge', 'title', 'subtitle', 'count', 'content'].map(id => document.getElementById(id));
    const loader = new PictureLoader(2); // whole photos
    const viewer = new Viewer(document.getElementById('lightbox'), loader, (photo, place, all) => `${place} / ${all}`);
    const grid = document.createElement('div');
    const cards = new Map(); // by address: each is made once, so that its picture is loaded once
    let isLive = data.live, readAt = 0, isLoading = false;

    function showHead(name, ended) {
        badge.className = isLive ? 'badge live' : 'badge ended';
        badge.textContent = isLive ? 'LIVE 直播中' : ended;
        title.textContent = name || data.session;
        subtitle.textContent = name ? data.session : '晴岚映像 · 照片直播';
    }

    function showInstead(name) {
        if (content.dataset.shown !== name) content.replaceChild(name ? copyOf(name) : grid, content.firstChild);
        content.dataset.shown = name;
    }

    function cardOf(photo) {
        const known = cards.get(photo.file);
        if (known) return known;
        const card = photoCard(photo, loader);
        card.onclick = () => viewer.open(photo);
        const sign = card.querySelector('.new');
        sign.hidden = !cards.size;
        after(6000).then(() => { sign.hidden = true; });
        return card;
    }

    function showPhotos(photos) {
        count.textContent = photos.length ? `已上线 ${photos.length} 张照片` : '';
        const shown = photos.map(photo => [photo.file, cardOf(photo)]);
        cards.clear();
        shown.forEach(([address, card], place) => {
            cards.set(address, card);
            if (grid.children[place] !== card) grid.insertBefore(card, grid.children[place] || null);
        });
        while (grid.children.length > shown.length) grid.removeChild(grid.lastChild);
        viewer.setPhotos(photos);
        showInstead(photos.length ? '' : isLive ? 'waiting' : 'nothing');
    }

    async function load() {
        if (isLoading || document.hidden) return;
        isLoading = true;
        try {
            const answer = await fetch('meta.json?_t=' + Date.now(), {cache: 'no-store'});
            if (answer.ok) apply(await answer.json());
        } catch (error) {
            // the next time
        }
        isLoading = false;
    }

    function apply(manifest) {
        if (typeof manifest.live === 'boolean') isLive = manifest.live;
        showHead(manifest.title || data.title, '直播已结束 · 照片均可下载');
        showPhotos((manifest.photos || []).map(({sub, file, url}) => ({kind: sub, name: file, file: url})));
        readAt = Date.now();
    }

    grid.className = 'grid';
    content.appendChild(grid);
    showHead(data.title, '相册已就绪');
    showInstead('waiting');
    load();
    setInterval(() => (isLive || Date.now() - readAt >= longPause) && load(), pause);
    document.addEventListener('visibilitychange', load);
})();
