'use strict';
// Shows photos over the whole screen. The page's own HTML has its texts and buttons, by their classes; describe(photo,
// place, count) gives the words above. What is held by a finger is the file itself, so that the phone saves that.
class Viewer {
    constructor(root, loader, describe) {
        this.root = root;
        this.loader = loader;
        this.describe = describe;
        this.photos = [];
        this.current = null;
        const part = name => root.querySelector('.' + name);
        [this.image, this.video, this.position, this.save, this.hint] =
            ['image', 'video', 'position', 'save', 'hint'].map(part);
        this.save.hidden = isWeChat;
        this.hints = this.hint.dataset;

        part('close').onclick = () => this.close();
        part('previous').onclick = () => this.step(-1);
        part('next').onclick = () => this.step(1);
        root.onclick = event => {
            if (event.target === root || (event.target === this.image && !this.isOnPicture(event))) this.close();
        };
        this.image.onload = () => this.say(this.hints.hold);
        this.image.onerror = () => this.say(this.hints.failed);
        this.followFingers();
        document.addEventListener('keydown', event => {
            if (root.hidden) return;
            if (event.key === 'Escape') this.close();
            if (event.key === 'ArrowLeft') this.step(-1);
            if (event.key === 'ArrowRight') this.step(1);
        });
        // The phone's own way back closes the viewer, not the page.
        window.addEventListener('popstate', () => this.hide());
    }

    // Nothing here is prevented, or a held finger would save no photo.
    followFingers() {
        let start = null;
        this.root.addEventListener('touchstart', event => {
            start = event.touches.length === 1 ? event.touches[0] : null;
        }, {passive: true});
        this.root.addEventListener('touchend', event => {
            if (!start || event.target === this.video) return;
            const x = event.changedTouches[0].clientX - start.clientX;
            const y = event.changedTouches[0].clientY - start.clientY;
            if (Math.abs(x) > 50 && Math.abs(x) > Math.abs(y)) this.step(x > 0 ? -1 : 1);
        }, {passive: true});
    }

    // The photo lies in the middle of its element, whose other parts are empty.
    isOnPicture(event) {
        const {naturalWidth: width, naturalHeight: height} = this.image;
        if (!width) return true;
        const box = this.image.getBoundingClientRect();
        const zoom = Math.min(box.width / width, box.height / height);
        return Math.abs(event.clientX - box.left - box.width / 2) < width * zoom / 2 &&
            Math.abs(event.clientY - box.top - box.height / 2) < height * zoom / 2;
    }

    open(photo) {
        history.pushState('viewer', '');
        this.root.hidden = false;
        this.loader.pause(true); // the whole line for this photo
        this.show(photo);
    }

    close() {
        this.hide(); // at once: a second tap must not lead out of the page
        history.back();
    }

    hide() {
        this.root.hidden = true;
        this.current = null;
        this.video.pause();
        this.loader.pause(false);
    }

    // They may change while one of them is shown, and that one may have been taken again.
    setPhotos(photos) {
        this.photos = photos;
        if (!this.current) return;
        if (this.place() >= 0) return this.tellPosition();
        const again = photos.find(({kind, name}) => kind === this.current.kind && name === this.current.name);
        if (again) this.show(again);
        else this.close();
    }

    place() {
        return this.photos.findIndex(photo => photo.file === this.current.file);
    }

    step(by) {
        this.show(this.photos[(this.place() + by + this.photos.length) % this.photos.length]);
    }

    show(photo) {
        this.current = photo;
        const isVideo = photo.kind === 'videos';
        this.image.hidden = isVideo;
        this.video.hidden = !isVideo;
        this.video.pause();
        this.video.removeAttribute('src');
        this.image.removeAttribute('src'); // or the last photo would stay until this one is there
        if (isVideo) {
            this.video.src = photo.file;
            this.say(isWeChat ? this.hints.video : '');
        } else {
            this.say(this.hints.loading);
            this.image.style.backgroundImage = photo.thumbnail ? `url("${photo.thumbnail}")` : '';
            this.image.src = photo.file;
        }
        this.save.href = photo.file;
        this.save.download = photo.name;
        this.tellPosition();
    }

    tellPosition() {
        this.position.textContent = this.describe(this.current, this.place() + 1, this.photos.length);
    }

    say(words) {
        this.hint.textContent = words;
    }
}
